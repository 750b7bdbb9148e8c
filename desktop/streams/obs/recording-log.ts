import { existsSync, statSync } from 'node:fs'
import type { RecordedFile } from '../stream-events.ts'
import type { WrittenRecording } from './broadcast-memory.ts'

/** OBS may wait that long for the stream's next key frame before it begins to write. */
export const MAX_WRITING_DELAY_MS = 10_000
/** Encoders hold pictures back, so OBS makes a file up to that long after its first picture was taken. */
export const MAX_ENCODING_MS = 2000

/** The recording that runs: its files and pauses on the wall clock. */
export interface RecordingLog {
  readonly written: WrittenRecording
  /** OBS goes on in another file. */
  addFile(path: string | null): void
  setPaused(isPaused: boolean): void
  /** How much it held at a time, unless it was paused or ended unseen. */
  writtenMs(atMs: number): number
  /**
   * To be called with the path that OBS reports when it closes a file. Only that is certain: the file may have begun
   * while there was no connection.
   */
  nameLastFile(path: string): void
  /** The files as they stand when the recording ends, or is lost sight of. */
  filesUntil(endedMs: number): RecordedFile[]
}

/** When a file was made, if it is there. */
const madeMs = (path: string) => statSync(path, { throwIfNoEntry: false })?.birthtimeMs

/** OBS told of the file at `t0Ms`, and may only have made it once the stream had its next key frame. */
function firstPictureMs({ path, t0Ms }: WrittenRecording['files'][number]) {
  const delayMs = ((path !== null && madeMs(path)) || t0Ms) - t0Ms
  // Some drives don't know when a file was made, and tell when it was changed.
  return delayMs > MAX_ENCODING_MS && delayMs < MAX_WRITING_DELAY_MS
    ? Math.floor(t0Ms + delayMs - MAX_ENCODING_MS)
    : t0Ms
}

export function createRecordingLog(written: WrittenRecording): RecordingLog {
  const { files, pauses } = written

  const pausesWithin = (fromMs: number, untilMs: number) =>
    pauses
      .map((pause) => ({ fromMs: Math.max(pause.fromMs, fromMs), untilMs: Math.min(pause.untilMs, untilMs) }))
      .filter((pause) => pause.untilMs > pause.fromMs)

  const pausedMs = (untilMs: number) =>
    pausesWithin(0, untilMs).reduce((sum, pause) => sum + pause.untilMs - pause.fromMs, 0)

  return {
    written,
    addFile: (path) => void files.push({ path, t0Ms: Date.now() }),
    setPaused(isPaused) {
      const last = pauses.at(-1)
      const wasPaused = last?.untilMs === Infinity
      if (isPaused && !wasPaused) pauses.push({ fromMs: Date.now(), untilMs: Infinity })
      if (!isPaused && wasPaused) last.untilMs = Date.now()
    },
    writtenMs: (atMs) => atMs - (files[0]?.t0Ms ?? 0) - pausedMs(atMs),
    nameLastFile(path) {
      const last = files.at(-1)
      if (!last) return
      const createdMs = madeMs(path) ?? last.t0Ms
      const isAnother =
        last.path === null ? createdMs - last.t0Ms > MAX_WRITING_DELAY_MS : last.path !== path && existsSync(last.path)
      if (isAnother) files.push({ path, t0Ms: createdMs })
      else last.path = path
    },
    filesUntil: (endedMs) =>
      files.map((file, index) => {
        const fileEndedMs = files[index + 1]?.t0Ms ?? endedMs
        const paused = pausesWithin(file.t0Ms, fileEndedMs)
        return {
          ...file,
          t0Ms: firstPictureMs(file),
          endedMs: fileEndedMs,
          ...(paused.length > 0 && { pauses: paused }),
        }
      }),
  }
}
