import { setTimeout as sleep } from 'node:timers/promises'
import type { RunStart } from './capture-command.ts'
import { createPictureRing, type PictureCut, type PictureRing } from './picture-ring.ts'
import { createSoundRing, type SoundRing } from './sound-ring.ts'

/** The tool needs about this long until its first picture. */
const TOOL_START_MS = 300
/** An encoder takes in this much before it puts out the first picture. */
const HELD_BACK_MS = 500
/** Pictures that are shown after the last one that has arrived. */
const REORDERED_MS = 100
/** Times in the streams begin here, because the muxer would shift a stream with times before zero. */
const STREAM_LEAD_MS = 1_000
/** How long a cut waits for its end when the machine is too busy to record in time, as long as the end comes nearer. */
const CATCH_UP_MS = 8_000
/** A recording that has brought nothing for so long stands still, unless its next tool is only about to begin. */
const STALLED_AFTER_MS = 2_000
/** The last pictures of a game that has just closed are what the player wants; later, only what there was lately. */
const MAX_BEHIND_MS = 5_000

export interface CaptureCut extends PictureCut {
  /** What was heard meanwhile, with the times of the same clock. */
  sound(): Promise<Buffer>
  startTimeEpoch: number
  /**
   * To be called once the parts have been read. If the pictures ended before the cut, because the game's window closed,
   * returns a cut of the same length that ends with them.
   */
  earlier(): CaptureCut | undefined
  /** The same seconds once more, as long as they are held. */
  again(): CaptureCut | undefined
}

/** The last seconds that were seen and heard. Their times count from its beginning, by the wall clock. */
export interface Tape {
  readonly pictures: PictureRing
  readonly sounds: SoundRing
  /** Whether a media tool delivers pictures now, or another one is about to. */
  isSeeing: boolean
  /**
   * The time at which the pictures of a tool that starts now begin. The first one is repeated from there on, so that a
   * tool that goes on for another leaves no gap. If it may stay the only one, because nothing moves, the time is early
   * enough for the encoder to put it out.
   */
  pictureStart(first: { isOnlyOne: boolean }): RunStart
  /** The time at which the next tool's sound must begin to follow without a gap. */
  soundStart(): RunStart
  /**
   * The last moments before now, or before an earlier time. Their end may still be on the way through the encoder and
   * follows within a fraction of a second.
   */
  cut(pastMs: number, endedAgoMs: number): CaptureCut | undefined
  /** Leaves the sound that was recorded so far out of all later clips. */
  forgetSounds(): void
  /** Changes how much is kept. */
  keep(ms: number): void
  /** Nothing is added any more. */
  end(): void
  clear(): Promise<void>
}

export function createTape({ folder, keepMs: firstKeepMs }: { folder: string; keepMs: number }): Tape {
  let keepMs = firstKeepMs
  const pictures = createPictureRing({ folder, keepMs })
  let sounds = createSoundRing({ keepMs })
  /** The wall-clock time at which the tape's own clock stood at zero. */
  const zeroMs = Date.now() + TOOL_START_MS - STREAM_LEAD_MS
  const startAt = (streamMs: number) => ({ streamMs, wallClockMs: zeroMs + streamMs })
  let hasEnded = false

  function cutUntil(endMs: number, pastMs: number): CaptureCut | undefined {
    const isComing = tape.isSeeing
    const heard = sounds
    let seenUntilMs = endMs
    async function catchUpPictures() {
      await catchUp(
        endMs,
        () => (tape.isSeeing ? pictures.span?.endMs : undefined),
        () => pictures.isBeginning,
      )
      if (isComing) seenUntilMs = pictures.span?.endMs ?? endMs
    }
    const cut = pictures.cut(endMs - pastMs, endMs, catchUpPictures())
    if (!cut) return undefined
    return {
      ...cut,
      startTimeEpoch: zeroMs + cut.startMs,
      async sound() {
        await catchUp(endMs, () => (hasEnded || heard !== sounds ? undefined : (heard.endMs ?? 0)))
        return heard.cut(cut.startMs, endMs)
      },
      earlier: () => (seenUntilMs < endMs ? cutUntil(seenUntilMs, pastMs) : undefined),
      again: () => cutUntil(endMs, pastMs),
    }
  }

  const tape: Tape = {
    pictures,
    get sounds() {
      return sounds
    },
    isSeeing: false,
    pictureStart({ isOnlyOne }) {
      const seenUntilMs = (pictures.span?.endMs ?? 0) + REORDERED_MS
      if (tape.isSeeing) return startAt(seenUntilMs)
      const nowMs = Date.now() - zeroMs
      return startAt(isOnlyOne ? Math.max(seenUntilMs, nowMs - HELD_BACK_MS) : nowMs + TOOL_START_MS)
    },
    // Video players ignore a gap in the sound and play the rest too early, so the next tool fills it with silence.
    soundStart: () => startAt(sounds.endMs ?? pictures.span?.startMs ?? STREAM_LEAD_MS),
    cut(pastMs, endedAgoMs) {
      const endMs = Date.now() - zeroMs - endedAgoMs
      const seenUntilMs = pictures.span?.endMs ?? 0
      const behindMs = endMs - seenUntilMs
      if (tape.isSeeing || behindMs <= 0) return cutUntil(endMs, pastMs)
      const seenMs = behindMs > MAX_BEHIND_MS ? pastMs - behindMs : pastMs
      // Sound alone would be no clip, and no edit finds a picture in it.
      return seenMs > 0 ? cutUntil(seenUntilMs, seenMs) : undefined
    },
    forgetSounds: () => void (sounds = createSoundRing({ keepMs })),
    keep(ms) {
      keepMs = ms
      pictures.keep(ms)
      sounds.keep(ms)
    },
    end() {
      hasEnded = true
      tape.isSeeing = false
    },
    clear: pictures.clear,
  }
  return tape
}

/** `reachedMs` is undefined when there is nothing to wait for. */
async function catchUp(endMs: number, reachedMs: () => number | undefined, isBeginning = () => false) {
  const giveUpAt = performance.now() + CATCH_UP_MS
  let last = { ms: reachedMs(), at: performance.now() }
  while (performance.now() < Math.min(giveUpAt, last.at + STALLED_AFTER_MS)) {
    const ms = reachedMs()
    if (ms === undefined || ms >= endMs) return
    if (ms !== last.ms || isBeginning()) last = { ms, at: performance.now() }
    await sleep(5)
  }
}
