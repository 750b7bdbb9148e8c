import type { RecordingPause } from '../../../shared/records/vod.ts'
import type { RecordedFile } from '../stream-events.ts'

const MAX_START_ERROR_MS = 1000

/** The recording that runs: its files and pauses on the wall clock. */
export interface RecordingLog {
  /** OBS goes on in another file. */
  addFile(path: string | null): void
  setPaused(isPaused: boolean): void
  /** OBS begins to write some seconds after it says so, but knows how much it has written to all files together. */
  correctStart(recordedMs: number): void
  /** OBS names a file for certain only once it is closed. */
  nameLastFile(path: string): void
  /** The files as they stand when the recording ends, or is lost sight of. */
  filesUntil(endedMs: number): RecordedFile[]
}

export function createRecordingLog(first: { path: string | null; t0Ms: number }): RecordingLog {
  const files = [{ ...first }]
  const pauses: RecordingPause[] = []

  const pausesWithin = (fromMs: number, untilMs: number) =>
    pauses
      .map((pause) => ({ fromMs: Math.max(pause.fromMs, fromMs), untilMs: Math.min(pause.untilMs, untilMs) }))
      .filter((pause) => pause.untilMs > pause.fromMs)

  return {
    addFile: (path) => void files.push({ path, t0Ms: Date.now() }),
    setPaused(isPaused) {
      const last = pauses.at(-1)
      const wasPaused = last?.untilMs === Infinity
      if (isPaused && !wasPaused) pauses.push({ fromMs: Date.now(), untilMs: Infinity })
      if (!isPaused && wasPaused) last.untilMs = Date.now()
    },
    correctStart(recordedMs) {
      const [start] = files
      if (!start) return
      const now = Date.now()
      const pausedMs = pausesWithin(0, now).reduce((sum, pause) => sum + pause.untilMs - pause.fromMs, 0)
      const t0Ms = now - recordedMs - pausedMs
      if (Math.abs(t0Ms - start.t0Ms) <= MAX_START_ERROR_MS) return
      console.log(`[obs] recording start moved by ${t0Ms - start.t0Ms} ms from the output duration`)
      start.t0Ms = t0Ms
    },
    nameLastFile(path) {
      const last = files.at(-1)
      if (last) last.path = path
    },
    filesUntil: (endedMs) =>
      files.map((file, index) => {
        const fileEndedMs = files[index + 1]?.t0Ms ?? endedMs
        const paused = pausesWithin(file.t0Ms, fileEndedMs)
        return { ...file, endedMs: fileEndedMs, ...(paused.length > 0 && { pauses: paused }) }
      }),
  }
}
