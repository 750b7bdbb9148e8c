import { mkdir, readdir, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { moveFile } from '../files/move-file.ts'
import type { ClipTime } from './clock-error.ts'
import { type CameraSegment, endOf } from './plan-cut.ts'

/** What the capture page hands over every few seconds: a film that plays by itself. */
export interface CameraPiece extends Omit<CameraSegment, 'file'> {
  data: Uint8Array
}

/** The last minutes of the camera, for the clips that the player may still save of them. */
export interface Footage {
  /** Makes the place for it. */
  prepare(): Promise<void>
  add(piece: CameraPiece): Promise<void>
  /** In the order of recording. */
  segments(): Promise<CameraSegment[]>
  /** Whether everything up to a time is here. */
  has(untilMs: number): boolean
  /** Waits until it is, though not for ever. */
  arrival(untilMs: number, longestMs: number): Promise<void>
  /** Deletes what no clip can need any more. */
  sweep(): Promise<void>
  /** Whether some clip still needs a part of it. */
  isOwed(): boolean
  /** Deletes all that no clip waits for. */
  clearRest(): Promise<void>
}

type Span = Pick<ClipTime, 'clipStartMs' | 'clipEndMs'>

export interface FootageOptions {
  folder: string
  /** The times at which the clips that are still being saved were asked for. What they show is kept. */
  clipsAskedAtMs?: () => readonly number[]
  /** The clips whose camera is still to be cut, perhaps since the last run. */
  owedClips?: () => readonly Span[]
  now?: () => number
}

/** The longest clip, and a minute. */
const KEEP_MS = 360_000
const PART = '.part'
/** The camera's clock and the clip's may differ by some of it. */
const CLIP_MARGIN_MS = 5000

const nameOf = ({ startedAtEpochMs, durationMs }: Omit<CameraSegment, 'file'>) =>
  `facecam-${Math.round(startedAtEpochMs)}-${Math.round(durationMs)}.webm`

function parseName(name: string) {
  const [startedAtEpochMs = Number.NaN, durationMs = Number.NaN] =
    /^facecam-(\d+)-(\d+)\.webm$/.exec(name)?.slice(1).map(Number) ?? []
  return Number.isSafeInteger(startedAtEpochMs) && Number.isSafeInteger(durationMs)
    ? { startedAtEpochMs, durationMs }
    : undefined
}

export function createFootage(options: FootageOptions): Footage {
  const { folder, clipsAskedAtMs = () => [], owedClips = () => [], now = Date.now } = options
  /** The end of the newest piece that came. */
  let reachedMs = 0
  const waiting = new Set<() => void>()
  /** One after the other, so that nothing is written into a folder that is being cleared. */
  let lastChange: Promise<unknown> = Promise.resolve()

  async function inTurn(change: () => Promise<unknown>): Promise<void> {
    const turn = lastChange.then(change)
    lastChange = turn.catch(() => {}) // whoever asked for the change hears of it
    await turn
  }

  async function write({ data, ...piece }: CameraPiece) {
    const path = join(folder, nameOf(piece))
    await writeFile(path + PART, data)
    await moveFile(path + PART, path)
  }

  const names = () => readdir(folder).catch(() => [])

  /** Also keeps what clips wait for. */
  async function keepFrom(fromMs: number) {
    const keptFromMs = Math.min(fromMs, ...clipsAskedAtMs().map((askedAtMs) => askedAtMs - KEEP_MS))
    const owed = owedClips()
    for (const name of await names()) {
      const segment = parseName(name.endsWith(PART) ? name.slice(0, -PART.length) : name)
      if (!segment || endOf(segment) > keptFromMs) continue
      const shows = ({ clipStartMs, clipEndMs }: Span) =>
        endOf(segment) > clipStartMs - CLIP_MARGIN_MS && segment.startedAtEpochMs < clipEndMs + CLIP_MARGIN_MS
      if (owed.some(shows)) continue
      await rm(join(folder, name)).catch((error: unknown) => console.warn('[facecam] could not prune a segment', error))
    }
  }

  const isOwed = () => clipsAskedAtMs().length + owedClips().length > 0
  const clear = () =>
    inTurn(() => rm(folder, { recursive: true, force: true })).catch((error: unknown) =>
      console.warn('[facecam] could not clear the segment directory', error),
    )

  return {
    prepare: () => inTurn(() => mkdir(folder, { recursive: true })),
    async add(piece) {
      await inTurn(() => write(piece))
      reachedMs = Math.max(reachedMs, endOf(piece))
      for (const look of waiting) look()
    },
    async segments() {
      const found = (await names()).flatMap((name) => {
        const segment = parseName(name)
        return segment ? [{ ...segment, file: join(folder, name) }] : []
      })
      return found.toSorted((a, b) => a.startedAtEpochMs - b.startedAtEpochMs)
    },
    has: (untilMs) => reachedMs >= untilMs,
    arrival: (untilMs, longestMs) =>
      new Promise((resolve) => {
        function end() {
          clearTimeout(timer)
          waiting.delete(look)
          resolve()
        }
        const look = () => void (reachedMs >= untilMs && end())
        const timer = setTimeout(end, longestMs)
        waiting.add(look)
        look()
      }),
    sweep: () => inTurn(() => keepFrom(now() - KEEP_MS)),
    isOwed,
    clearRest: () => (isOwed() ? inTurn(() => keepFrom(Infinity)) : clear()),
  }
}
