/*
 * Adds up what happened in each running game and hands over the sum when the game ends. A call to
 * start opens a session under the game's id, the reporting calls change its record in place, and
 * end removes it and returns the finished record. The reporting calls all go through one lookup,
 * so reports before start or after end are dropped without an error. A game that runs elevated
 * gets a ready-made record that never enters the map.
 */
import { defined } from '../../../shared/defined.ts'
import type { MomentCategory } from '../../../shared/moments.ts'
import { countUp, type Counts } from './counts.ts'
import type { FeatureOutcome } from './feature-registration.ts'
import type { VerdictKind } from './match/win-tracker.ts'

/** What the platform's events amounted to while a game ran. */
export interface GepSessionRecord {
  owGameId: string
  game?: string
  gepVersion?: string
  mode?: string
  durationSec: number
  /**
   * Stays "unknown" when no outcome of the feature registration was reported before the end.
   */
  features: FeatureOutcome['status'] | 'unknown'
  featureFailures: number
  events: number
  infos: number
  unparsed: number
  moments: Counts<MomentCategory>
  winVerdicts: Counts<VerdictKind>
  winOutcomeLeadSec?: number
  /** Kills that were reported while the player was dead. */
  killsDiscarded: number
  errors: number
  elevated: boolean
}

/** Counts by game; calls for a game that does not run do nothing. */
export interface GepSessionTracker {
  start(owGameId: string, game?: string, gepVersion?: string): void
  features(owGameId: string, outcome: FeatureOutcome): void
  event(owGameId: string): void
  info(owGameId: string): void
  unparsed(owGameId: string): void
  moment(owGameId: string, category: MomentCategory): void
  killDiscarded(owGameId: string): void
  winVerdict(owGameId: string, kind: VerdictKind, outcomeLeadMs?: number): void
  mode(owGameId: string, mode: string): void
  error(owGameId: string): void
  end(owGameId: string): GepSessionRecord | undefined
}

/**
 * Must build new count objects on each call, because countUp changes them in place and a shared
 * one would mix the sums of several games.
 */
const emptySession = (owGameId: string, game?: string, gepVersion?: string): GepSessionRecord => ({
  owGameId,
  ...defined({ game, gepVersion }),
  durationSec: 0,
  features: 'unknown',
  featureFailures: 0,
  events: 0,
  infos: 0,
  unparsed: 0,
  moments: {},
  winVerdicts: {},
  killsDiscarded: 0,
  errors: 0,
  elevated: false,
})

/** The record of a game that runs as administrator, of which nothing is heard. */
export const elevatedSession = (owGameId: string, gepVersion?: string): GepSessionRecord => ({
  ...emptySession(owGameId, undefined, gepVersion),
  elevated: true,
})

export function createGepSessionTracker(): GepSessionTracker {
  // Holds the start time beside the record, so that it doesn't end up in what end returns.
  const running = new Map<string, { startedAt: number; record: GepSessionRecord }>()
  const change = (owGameId: string, apply: (record: GepSessionRecord) => void) => {
    const session = running.get(owGameId)
    if (session) apply(session.record)
  }

  return {
    // A second start for the same id replaces the session: counts and start time begin again, and
    // the earlier record is lost.
    start: (owGameId, game, gepVersion) =>
      void running.set(owGameId, { startedAt: Date.now(), record: emptySession(owGameId, game, gepVersion) }),
    features: (owGameId, outcome) =>
      change(owGameId, (record) => {
        // The latest outcome replaces the one before; failures are not added up here, as
        // failedAttempts is taken over as it stands.
        record.features = outcome.status
        record.featureFailures = outcome.failedAttempts
      }),
    event: (owGameId) => change(owGameId, (record) => void (record.events += 1)),
    info: (owGameId) => change(owGameId, (record) => void (record.infos += 1)),
    unparsed: (owGameId) => change(owGameId, (record) => void (record.unparsed += 1)),
    moment: (owGameId, category) => change(owGameId, (record) => void countUp(record.moments, category)),
    killDiscarded: (owGameId) => change(owGameId, (record) => void (record.killsDiscarded += 1)),
    winVerdict: (owGameId, kind, outcomeLeadMs) =>
      change(owGameId, (record) => {
        countUp(record.winVerdicts, kind)
        // A lead of 1500 ms is kept as 2 seconds. A later verdict without a lead leaves the
        // earlier figure in place.
        if (outcomeLeadMs !== undefined) record.winOutcomeLeadSec = Math.round(outcomeLeadMs / 1000)
      }),
    mode: (owGameId, mode) => change(owGameId, (record) => void (record.mode = mode)),
    error: (owGameId) => change(owGameId, (record) => void (record.errors += 1)),
    end(owGameId) {
      const session = running.get(owGameId)
      // Removed before the record is returned, so a second end for the same game gives undefined
      // instead of reporting it twice.
      running.delete(owGameId)
      return (
        session && {
          ...session.record,
          durationSec: Math.max(0, Math.round((Date.now() - session.startedAt) / 1000)),
        }
      )
    },
  }
}
