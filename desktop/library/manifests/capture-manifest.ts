import { defined } from '../../../shared/defined.ts'
import { rankMoments } from '../../../shared/moments.ts'
import type { ClipManifest, ManifestMoment, ManifestTracks } from '../../../shared/records/clip-manifest.ts'

export interface GameSession {
  id: string
  startedAt: string
  owGameId?: string
  /** How much of a clip belongs to a moment of this game. */
  handles?: { preSec: number; postSec: number }
}

export interface GameMatch {
  /** Epoch milliseconds. */
  startedAt: number
  id?: string
}

export interface CaptureFacts {
  basename: string
  /** When the clip was asked for, epoch milliseconds. */
  capturedAtMs: number
  durationSec: number
  /** The length that was asked for. */
  targetSec: number
  origin: 'auto' | 'manual'
  tracks?: ManifestTracks
  moments: readonly ManifestMoment[]
  game?: string
  session?: GameSession
  match?: GameMatch
}

/** The first manifest of a new capture. */
export function buildCaptureManifest(facts: CaptureFacts): ClipManifest {
  const { session, match, game } = facts
  const named = Boolean(game || session?.owGameId)
  return defined({
    manifestVersion: 2 as const,
    clipBasename: facts.basename,
    capture: {
      capturedAt: new Date(facts.capturedAtMs).toISOString(),
      durationSec: facts.durationSec,
      origin: facts.origin,
      clipLengthSec: facts.targetSec,
    },
    tracks: facts.tracks ?? {},
    moments: rankMoments(
      facts.moments.map((moment) => (session?.handles ? { handles: session.handles, ...moment } : moment)),
    ),
    captions: [],
    session: session && { id: session.id, startedAt: session.startedAt },
    match: match && defined({ startedAt: new Date(match.startedAt).toISOString(), id: match.id || undefined }),
    game: named ? defined({ name: game || undefined, owGameId: session?.owGameId }) : undefined,
  })
}

export interface ClipWindow {
  startMs: number
  endMs: number
  /** Measured by the recorder; else guessed from when the clip was asked for. */
  anchoredToRecorder: boolean
}

/** The stretch of the day that a new clip shows, in epoch milliseconds. */
export function clipTimeWindow(timing: {
  startTimeEpochMs?: number | undefined
  replayDurationMs?: number | undefined
  finalDurationSec: number
  hotkeyPressMs: number
}): ClipWindow | undefined {
  const { startTimeEpochMs = 0, replayDurationMs = 0, finalDurationSec, hotkeyPressMs } = timing
  const lengthMs = finalDurationSec * 1000
  if (!(lengthMs > 0 && Number.isFinite(lengthMs))) return undefined
  if (startTimeEpochMs > 0 && replayDurationMs > 0 && Number.isFinite(startTimeEpochMs + replayDurationMs)) {
    const endMs = startTimeEpochMs + replayDurationMs
    return { startMs: Math.max(endMs - lengthMs, startTimeEpochMs), endMs, anchoredToRecorder: true }
  }
  return { startMs: hotkeyPressMs - lengthMs, endMs: hotkeyPressMs, anchoredToRecorder: false }
}
