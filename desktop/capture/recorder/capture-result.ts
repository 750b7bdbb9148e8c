import { NOTHING_SEEN, type Replay } from '../../platform/game-platform.ts'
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
  if (error === NOTHING_SEEN) return { ok: false, reason: 'nothing-seen' }
  if (error) return { ok: false, reason: 'recorder-error', detail: errorText(error) }
  if (!filePath) return { ok: false, reason: 'no-file', detail: 'replay carried no file path' }
  return {
    ok: true,
    clip: {
      filePath,
      ...(duration !== undefined && { durationMs: duration }),
      ...(startTimeEpoch !== undefined && { startTimeEpochMs: startTimeEpoch }),
    },
  }
}

/** The last seconds are still held, and a restart would throw them away. */
const REJECTED = 'The recorder rejected the clip. Try again in a moment.'

/** What the player reads when a clip could not be taken. */
export const captureFailureTexts: Readonly<Record<CaptureFailure, string>> = {
  'clipping-disabled': 'Clipping is turned off. Turn it back on in Settings to record clips again.',
  'buffer-disarmed': "Clip recording isn't running — it starts when a game is detected.",
  'mic-optout-unverified':
    'Your mic was not recorded. Clipping is paused — re-enable "Record microphone audio" to resume.',
  'machine-too-busy': 'Your PC is too busy to record this game right now. Kestova tries again within a minute.',
  'recorder-unavailable': 'Clip recording is unavailable. Restarting Kestova usually fixes it.',
  'capture-timeout': 'The clip took too long to save and was dropped. Try a shorter clip length.',
  'nothing-seen': 'There is nothing to save: your game was out of sight all the time.',
  'no-file': 'The recorder finished but produced no file. Check that the clips drive has free space.',
  'capture-rejected': 'The recorder rejected the clip. Rebuilding the buffer — try again in a moment.',
  'recorder-error': REJECTED,
  'unexpected-error': REJECTED,
}
