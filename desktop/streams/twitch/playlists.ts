/** What Twitch's playlists of a past broadcast say. */

const linesOf = (text: string) => text.split('\n').map((line) => line.trim())
const isAddress = (line: string) => line !== '' && !line.startsWith('#')

export interface Rendition {
  url: string
  /** 0 when the playlist does not tell. */
  bitsPerSec: number
}

/** The one with the best picture. */
export function pickBestRendition(playlist: string, playlistUrl: string): Rendition | undefined {
  const lines = linesOf(playlist)
  const renditions = lines.flatMap((line, index) => {
    if (!line.startsWith('#EXT-X-STREAM-INF:') || /audio_only/i.test(line)) return []
    // The address is on the first line after the tag that is neither empty nor starts with "#". It
    // may be relative, which is why playlistUrl is needed below.
    const address = lines.slice(index + 1).find(isAddress)
    const bitsPerSec = Number(/BANDWIDTH=(\d+)/.exec(line)?.[1] ?? 0)
    return address === undefined ? [] : [{ address, bitsPerSec }]
  })
  // Bandwidth stands for the quality of the picture. With no rendition, best is undefined and so
  // is the result.
  const [best] = renditions.toSorted((a, b) => b.bitsPerSec - a.bitsPerSec)
  return best && { url: new URL(best.address, playlistUrl).href, bitsPerSec: best.bitsPerSec }
}

export interface MediaPlaylist {
  /** False while Twitch still writes the video. */
  ended: boolean
  totalSec: number | undefined
  /** Without sound, as other people's music was heard. */
  mutedSec: number
}

const numberAfter = (line: string, tag: string) => {
  // parseFloat stops at the comma, so "#EXTINF:10.5," gives 10.5.
  const value = line.startsWith(tag) ? Number.parseFloat(line.slice(tag.length)) : Number.NaN
  return Number.isFinite(value) ? value : undefined
}

export function readMediaPlaylist(playlist: string): MediaPlaylist {
  let [toldSec, sumSec, mutedSec, nextSec] = [undefined as number | undefined, 0, 0, 0]
  const lines = linesOf(playlist)
  for (const line of lines) {
    toldSec = numberAfter(line, '#EXT-X-TWITCH-TOTAL-SECS:') ?? toldSec
    // The length comes before its address, so it is kept until that line and then set to 0.
    // Lengths of 10 and 5.5, the second for a "-muted." address, give 15.5 s in total, unless the
    // playlist tells one, and 6 s muted.
    nextSec = numberAfter(line, '#EXTINF:') ?? nextSec
    if (!isAddress(line)) continue
    sumSec += nextSec
    if (/-muted\./i.test(line)) mutedSec += nextSec
    nextSec = 0
  }
  return {
    ended: lines.includes('#EXT-X-ENDLIST'),
    totalSec: toldSec ?? (sumSec > 0 ? Math.round(sumSec * 1000) / 1000 : undefined),
    mutedSec: Math.round(mutedSec),
  }
}
