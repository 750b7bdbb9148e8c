/*
 * Makes strips of small frames from clips with ffmpeg and answers them as data URLs. A request
 * looks up its key in one of two caches, and only if the strip is neither kept nor being made does
 * `extract` write it to a temporary file, read it and delete the file. Keys start with the clip's
 * id, by which `settle` finds running work and `forget` drops finished strips. Failures and
 * refusals are answered with null.
 */
import { readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { LibraryClip } from '../../../shared/records/library.ts'
import { writeFilmstrip, writeFilmstripWindow } from '../../media/clips/filmstrip.ts'
import type { LibraryCore } from '../library-core.ts'
import type { VodCuts } from './vod-cuts.ts'

const MAX_WHOLE_STRIPS = 24
const MAX_WINDOWS = 96
const MAX_FRAMES = 48

/** Rows of small frames for the trim and timeline controls, as data URLs. */
export interface Filmstrips {
  getTrimFilmstrip(id: string): Promise<string | null>
  getFilmstripWindow(id: string, startSec: number, endSec: number, frames: number): Promise<string | null>
  /** Waits until nothing reads the clip's file any more. */
  settle(id: string): Promise<void>
  /** To be called once the clip's file has changed. */
  forget(id: string): void
}

/** Keeps the strips used last; whoever asks for one that is being made waits for that one. */
function createStripCache(limit: number) {
  const strips = new Map<string, string>()
  const running = new Map<string, Promise<string | null>>()

  // A Map keeps the order of insertion, so deleting and setting again moves a strip to the end,
  // and the first key is the one unused for longest. With a limit of 24, the 25th strip pushes
  // that one out.
  function keep(key: string, strip: string) {
    strips.delete(key)
    strips.set(key, strip)
    const oldest = strips.keys().next().value
    if (strips.size > limit && oldest !== undefined) strips.delete(oldest)
  }

  return {
    get(key: string, extract: () => Promise<string | null>): Promise<string | null> {
      const known = strips.get(key)
      if (known) {
        keep(key, known)
        return Promise.resolve(known)
      }
      const shared = running.get(key)
      if (shared) return shared
      // Null is shared with those who wait but not kept, so the next request tries again.
      const making = extract()
        .then((strip) => {
          if (strip) keep(key, strip)
          return strip
        })
        .finally(() => running.delete(key))
      // Runs before the `finally` above even if `extract` is quick, because promise callbacks wait
      // for the present code to end.
      running.set(key, making)
      return making
    },
    runningFor: (belongs: (key: string) => boolean) =>
      [...running].filter(([key]) => belongs(key)).map(([, making]) => making),
    forget(belongs: (key: string) => boolean) {
      for (const key of [...strips.keys()].filter(belongs)) strips.delete(key)
    },
  }
}

/**
 * The separator keeps the id `a1` from matching the keys of `a10`.
 */
const belongsTo = (id: string) => (key: string) => key.startsWith(`${id}|`)

type Core = Pick<LibraryCore, 'access' | 'clips' | 'durationOf' | 'ffmpegPath' | 'locks' | 'tempFolder'>

export function createFilmstrips(
  { access, clips, durationOf, ffmpegPath, locks, tempFolder }: Core,
  { filesOf }: Pick<VodCuts, 'filesOf'>,
): Filmstrips {
  // Separate caches, so that browsing through many windows doesn't push out the whole strips.
  const whole = createStripCache(MAX_WHOLE_STRIPS)
  const windows = createStripCache(MAX_WINDOWS)
  let tempFiles = 0

  function sourceOf(clip: LibraryClip) {
    const files = filesOf(clip)
    return { input: clip.filePath, ...(files && { files }) }
  }
  /** An import may change the files of a recording at any time. */
  const keyOf = (clip: LibraryClip) => [clip.id, clip.mediaUrl, JSON.stringify(filesOf(clip))].join('|')

  async function extract(
    clip: LibraryClip,
    startSec: number,
    write: (ffmpeg: string, output: string, durationSec: number) => Promise<void>,
  ): Promise<string | null> {
    const ffmpeg = ffmpegPath()
    // A held lock means that an edit has the clip; the request gives up instead of waiting.
    if (!ffmpeg || locks.isHeld(clip.id) || !(await access.isAllowed(clip.filePath))) return null
    // The comparison after this is negated so that a duration of NaN is refused as well.
    const durationSec = await durationOf(clip)
    // An edit may have begun meanwhile that didn't wait for this.
    if (!(durationSec > startSec) || locks.isHeld(clip.id)) return null
    tempFiles += 1
    // The process id and the counter keep strips that are made at the same time from sharing a
    // file.
    const output = join(tempFolder, `kestova-filmstrip-${process.pid}-${tempFiles}.jpg`)
    try {
      await write(ffmpeg, output, durationSec)
      return `data:image/jpeg;base64,${(await readFile(output)).toString('base64')}`
    } catch (error) {
      console.warn('[media] a filmstrip failed', error)
      return null
    } finally {
      // `force` is for a run that failed before it wrote anything.
      await rm(output, { force: true })
    }
  }

  return {
    async getTrimFilmstrip(id) {
      const clip = clips.find(id)
      if (!clip) return null
      return whole.get(keyOf(clip), () =>
        extract(clip, 0, (ffmpeg, output, durationSec) =>
          writeFilmstrip(ffmpeg, { ...sourceOf(clip), output, durationSec }),
        ),
      )
    },
    async getFilmstripWindow(id, startSec, endSec, frames) {
      const clip = clips.find(id)
      // A finite end above the start also rules out an infinite start, and NaN fails the
      // comparisons.
      const isWindow = Number.isFinite(endSec) && startSec >= 0 && endSec > startSec
      if (!clip || !isWindow || !Number.isInteger(frames) || frames < 1 || frames > MAX_FRAMES) return null
      // Times are rounded to milliseconds here, so windows from 12.0001 and 12.0004 share a strip
      // if the rest is equal.
      const key = [keyOf(clip), startSec.toFixed(3), endSec.toFixed(3), frames].join('|')
      return windows.get(key, () =>
        extract(clip, startSec, async (ffmpeg, output, durationSec) => {
          // A window from 55 to 70 of a clip of 60 seconds ends at 60. It can't become empty,
          // because `extract` has refused starts at or past the end.
          const window = { frames, startSec, endSec: Math.min(endSec, durationSec), durationSec }
          await writeFilmstripWindow(ffmpeg, { ...sourceOf(clip), output, ...window })
        }),
      )
    },
    async settle(id) {
      // Waits for what runs at the time of the call, in both caches, whether it succeeds or not.
      await Promise.allSettled([whole, windows].flatMap((cache) => cache.runningFor(belongsTo(id))))
    },
    forget(id) {
      for (const cache of [whole, windows]) cache.forget(belongsTo(id))
    },
  }
}
