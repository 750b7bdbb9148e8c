/*
 * Turns the recorder's answer to a cut into one tagged result, so that a caller branches on `ok`
 * and finds either a clip or a reason. The checks run from no answer, through the reported errors,
 * to a missing path, and the first that matches decides.
 */
import { JUST_STARTING, NOTHING_SEEN, type Replay } from '../../platform/game-platform.ts'
import { errorText } from './error-text.ts'

export type BlockedReason =
  | 'clipping-disabled'
  | 'recorder-unavailable'
  | 'mic-optout-unverified'
  | 'machine-too-busy'
  | 'buffer-disarmed'
type CaptureFailure =
  | BlockedReason
  | 'capture-timeout'
  | 'capture-rejected'
  | 'recorder-error'
  | 'just-starting'
  | 'nothing-seen'
  | 'no-file'
  | 'unexpected-error'

export interface RecordedClip {
  filePath: string
  durationMs?: number
  /** Wall-clock time of the first picture. */
  startTimeEpochMs?: number
}
export type CaptureResult = { ok: true; clip: RecordedClip } | { ok: false; reason: CaptureFailure; detail?: string }

/** What the recorder's answer to a cut comes to. */
export function resultOf(replay: Replay | undefined): CaptureResult {
  if (!replay) return { ok: false, reason: 'no-file', detail: 'recorder reported no replay' }
  const { filePath, duration, startTimeEpoch, error } = replay
  if (error === JUST_STARTING) return { ok: false, reason: 'just-starting' }
  if (error === NOTHING_SEEN) return { ok: false, reason: 'nothing-seen' }
  // Errors are looked at before the path, so a replay that carries both an error and a file counts
  // as a failure.
  if (error) return { ok: false, reason: 'recorder-error', detail: errorText(error) }
  if (!filePath) return { ok: false, reason: 'no-file', detail: 'replay carried no file path' }
  // A length or start time the recorder left undefined is omitted from the clip, while a 0 is
  // kept.
  return {
    ok: true,
    clip: {
      filePath,
      ...(duration !== undefined && { durationMs: duration }),
      ...(startTimeEpoch !== undefined && { startTimeEpochMs: startTimeEpoch }),
    },
  }
}
