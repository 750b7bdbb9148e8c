import type { TrimSection } from '../../../shared/records/library.ts'
import { argList, decimal } from '../tool/arg-list.ts'
import { type ProbeResult, videoSize } from '../tool/probe-streams.ts'
import { encodeTimeoutMs, runStreamingJob, type JobControls } from '../tool/run-ffmpeg.ts'
import { leadOf, readFrom } from './film-seek.ts'

export interface PictureSize {
  width: number
  height: number
  /** How many times wider than high its pixels are, unless they are square. */
  pixelAspect?: number
}

/** What is shown in one size, and for how long. */
export interface ShownSize {
  size: PictureSize
  sec: number
}

/** The size that is shown longest in all. */
export function longestShown(shown: readonly ShownSize[]): PictureSize | undefined {
  const total = new Map<string, ShownSize>()
  for (const { size, sec } of shown) {
    const key = Object.values(size).join('x')
    total.set(key, { size, sec: sec + (total.get(key)?.sec ?? 0) })
  }
  return [...total.values()].toSorted((a, b) => b.sec - a.sec)[0]?.size
}

/**
 * The size in which most of a stretch is shown: a recording changes it with the game's window, and no header tells of
 * that. Nothing when the stretch has no picture that can be read by itself.
 */
export async function sizeOfStretch(
  ffmpegPath: string,
  input: string,
  { startSec, endSec }: TrimSection,
  { signal }: JobControls = {},
): Promise<PictureSize | undefined> {
  const durationSec = endSec - startSec
  const seen: { size: PictureSize; atSec: number }[] = []
  const args = [
    ...argList`-hide_banner -nostats -reinit_filter 0 -skip_frame nokey -discard nokey`,
    ...readFrom(startSec, await leadOf(input)),
    // By the pictures' times: the tool's own limit counts from the first one, which may lie long before the stretch.
    // Checksums crash the tool once pictures become smaller.
    ...argList`-i ${input} -map 0:v:0 -vf trim=end=${decimal(durationSec, 6)},showinfo=checksum=0 -f null -`,
  ]
  const job = {
    args,
    timeoutMs: encodeTimeoutMs(durationSec),
    label: 'trim',
    consume: async (stdout: NodeJS.ReadableStream) => stdout.resume(),
    onStderrLine(line: string) {
      const [, sec, ...sizes] = / pts_time:(-?[\d.]+) .* sar:(\d+)\/(\d+) s:(\d+)x(\d+) /.exec(line) ?? []
      if (!sec) return
      const [across = 0, down = 0, width = 0, height = 0] = sizes.map(Number)
      const isSquare = across === down || !across || !down
      seen.push({
        size: { width, height, ...(!isSquare && { pixelAspect: across / down }) },
        atSec: Math.max(0, Number(sec)),
      })
    },
  }
  await runStreamingJob(ffmpegPath, job, signal)
  return longestShown(
    seen.map(({ size, atSec }, index) => ({ size, sec: (seen[index + 1]?.atSec ?? durationSec) - atSec })),
  )
}

/**
 * The size in square pixels that most of a film, which has been probed, is shown in; its first size where nothing better
 * is known.
 */
export async function sizeOfFilm(
  ffmpegPath: string,
  input: string,
  probe: ProbeResult | undefined,
  window?: TrimSection,
) {
  if (!probe) return undefined
  const stretch = window ?? { startSec: 0, endSec: probe.durationSec ?? 0 }
  // What can't be read here will fail, with its reason, when it is drawn.
  const stored = await sizeOfStretch(ffmpegPath, input, stretch).catch(() => undefined)
  if (!stored) return videoSize(probe)
  const { width, height, pixelAspect = 1 } = stored
  return { width: Math.round(width * pixelAspect), height }
}
