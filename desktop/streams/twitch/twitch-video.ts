/*
 * Turns the id of a past broadcast into the address of its best playlist. It first asks for a
 * playback token, then uses its value and signature to fetch the master playlist, picks a
 * rendition and reads that one's media playlist for its length and silenced parts. Every failure
 * it recognises becomes a `TwitchVodError`, whose reason lets the caller tell a passing trouble
 * from a final one.
 */
import { z } from 'zod'
import { messageOf } from '../../../shared/message-of.ts'
import { parseJson } from '../../../shared/parse-json.ts'
import { pickBestRendition, readMediaPlaylist } from './playlists.ts'

/**
 * For each request by itself, including the reading of its body.
 */
const REQUEST_TIMEOUT_MS = 20_000

const TOKEN_QUERY =
  'query PlaybackAccessToken($vodID: ID!, $playerType: String!) { videoPlaybackAccessToken(id: $vodID, params: {platform: "web", playerBackend: "mediaplayer", playerType: $playerType}) { value signature } }'

/** Where Twitch gives out its past broadcasts. */
export interface TwitchAddresses {
  graphqlUrl: string
  playlistUrl: string
  /** The public one of Twitch's own web player. */
  clientId: string
}

export class TwitchVodError extends Error {
  /**
   * `gone` and `forbidden` end an import at once, while `network` and `not-ready` allow another
   * attempt.
   */
  readonly reason: 'network' | 'forbidden' | 'gone' | 'not-ready'

  constructor(reason: TwitchVodError['reason'], message: string) {
    super(message)
    this.reason = reason
  }
}

export interface TwitchVideo {
  /** Of the playlist with the best picture. */
  variantUrl: string
  /** Of that picture; 0 when nobody knows. */
  bitsPerSec: number
  totalSec: number | undefined
  mutedSec: number
}

/**
 * Throws only when no complete answer arrives. An error status is returned like any other, because
 * its meaning differs between the requests.
 */
async function ask(url: URL, init: RequestInit = {}) {
  try {
    const response = await fetch(url, { ...init, signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS) })
    return { ok: response.ok, status: response.status, text: await response.text() }
  } catch (error) {
    // The query holds the player's right to watch, which is for no log.
    throw new TwitchVodError('network', `${url.origin}${url.pathname}: ${messageOf(error)}`)
  }
}

/**
 * Fields of an unexpected shape fall back to undefined or an empty list, so parsing fails only
 * when the answer as a whole is not an object.
 */
const tokenAnswer = z.object({
  data: z.object({ videoPlaybackAccessToken: z.unknown() }).nullish().catch(undefined),
  errors: z.array(z.unknown()).catch([]),
})
const playbackToken = z.object({ value: z.string(), signature: z.string() })
/**
 * Matches only when `forbidden` is exactly true; a token without this part counts as unrestricted.
 */
const restriction = z.object({ authorization: z.object({ forbidden: z.literal(true) }) })

async function fetchPlaybackToken({ graphqlUrl, clientId }: TwitchAddresses, videoId: string) {
  const { ok, status, text } = await ask(new URL(`${graphqlUrl}/gql`), {
    method: 'POST',
    headers: { 'Client-ID': clientId, 'Content-Type': 'text/plain;charset=UTF-8' },
    body: JSON.stringify({
      operationName: 'PlaybackAccessToken',
      query: TOKEN_QUERY,
      variables: { vodID: videoId, playerType: 'site' },
    }),
  })
  if (!ok) throw new TwitchVodError('network', `playback token answered ${status}`)
  const { data: answer } = tokenAnswer.safeParse(parseJson(text))
  if (!answer) throw new TwitchVodError('network', 'playback token was not JSON')
  const given = answer.data?.videoPlaybackAccessToken
  // Errors without a token say nothing certain about the video, so they count as passing. This
  // must come before the check below, which would take the missing token for a deleted video.
  if (!given && answer.errors.length > 0)
    throw new TwitchVodError('network', `playback token request failed: ${JSON.stringify(answer.errors).slice(0, 200)}`)
  // No token and no errors either means that the video does not exist.
  const { data: token } = playbackToken.safeParse(given)
  if (!token) throw new TwitchVodError('gone', `Twitch has no video ${videoId}`)
  // The token's value is itself JSON text, and a restriction can be read from it before any
  // playlist is requested.
  if (restriction.safeParse(parseJson(token.value)).success)
    throw new TwitchVodError('forbidden', `video ${videoId} is restricted`)
  return token
}

/** Finds out from where a past broadcast can be downloaded; fails with a `TwitchVodError`. */
export async function resolveTwitchVideo(addresses: TwitchAddresses, videoId: string): Promise<TwitchVideo> {
  const { value, signature } = await fetchPlaybackToken(addresses, videoId)
  const masterUrl = new URL(`${addresses.playlistUrl}/vod/${encodeURIComponent(videoId)}.m3u8`)
  masterUrl.search = new URLSearchParams({
    nauth: value,
    nauthsig: signature,
    allow_source: 'true',
    allow_audio_only: 'false',
    player: 'twitchweb',
    playlist_include_framerate: 'true',
    supported_codecs: 'h264',
  }).toString()
  const master = await ask(masterUrl)
  // These two statuses are final answers about the video; any other failure may pass.
  if (master.status === 403) throw new TwitchVodError('forbidden', `video ${videoId} is restricted`)
  if (master.status === 404) throw new TwitchVodError('gone', `Twitch has no playlist for ${videoId}`)
  if (!master.ok) throw new TwitchVodError('network', `playlist answered ${master.status}`)
  const best = pickBestRendition(master.text, masterUrl.href)
  if (!best) throw new TwitchVodError('network', `no rendition for ${videoId}`)

  const media = await ask(new URL(best.url))
  if (!media.ok) throw new TwitchVodError('network', `media playlist answered ${media.status}`)
  const { ended, totalSec, mutedSec } = readMediaPlaylist(media.text)
  // A playlist without its end mark would give only part of the stream, and its length would still
  // grow.
  if (!ended) throw new TwitchVodError('not-ready', `video ${videoId} is still being written`)
  return { variantUrl: best.url, bitsPerSec: best.bitsPerSec, totalSec, mutedSec }
}
