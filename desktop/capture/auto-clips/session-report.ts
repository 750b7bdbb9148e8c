/*
 * Turns the record of a finished game session and its settled clip counts into one flat summary,
 * and that summary into a single log line. The line is built from the summary alone, so whatever
 * it is to show must be put into the summary first.
 */
import { defined } from '../../../shared/defined.ts'
import type { PauseReason } from '../../../shared/game-events/triggers.ts'
import type { GepSessionRecord } from '../events/session-tracker.ts'
import type { SettledStats } from './session-stats.ts'

/**
 * What the session record itself doesn't tell; the caller passes it in.
 */
interface SessionCircumstances {
  autoClipEnabled: boolean
  /** Why the platform has paused the game's events. */
  paused?: readonly PauseReason[] | undefined
}

/** One game session in figures, for the log and for the page's counting. */
export const gepSessionSummary = (
  session: GepSessionRecord,
  { clips, refusals, ignored, rounds }: SettledStats,
  { autoClipEnabled, paused = [] }: SessionCircumstances,
) => ({
  action: 'gep_session' as const,
  ...defined({
    game: session.game,
    owGameId: session.owGameId,
    gepVersion: session.gepVersion,
    mode: session.mode,
    durationSec: session.durationSec,
    features: session.features,
    featureFailures: session.featureFailures,
    events: session.events,
    infos: session.infos,
    unparsed: session.unparsed,
    moments: session.moments,
    winVerdicts: session.winVerdicts,
    winOutcomeLeadSec: session.winOutcomeLeadSec,
  }),
  clips,
  refusals,
  ignored,
  rounds,
  killsDiscarded: session.killsDiscarded,
  elevated: session.elevated,
  errors: session.errors,
  autoClipEnabled,
  overwolfPaused: paused,
})

/**
 * Derived from the function, so a field added there is part of the type at once, also for whoever
 * receives the report.
 */
export type GepSessionSummary = ReturnType<typeof gepSessionSummary>

/**
 * Counts of kill 2 and ace 1 become "kill:2,ace:1"; without entries the text is "none", so that no
 * key stands without a value.
 */
const countsText = (counts: Readonly<Record<string, number>>) =>
  Object.entries(counts)
    .map(([name, count]) => `${name}:${count}`)
    .join(',') || 'none'

/**
 * Parts that are false are filtered out, so failures, discarded kills, elevation and pauses appear
 * only when there are some. Plain figures are texts already and stay even at zero, as in
 * "events=0".
 */
export function gepSessionLogLine(session: GepSessionSummary): string {
  // The version and the mode may be missing from the summary; the line then says "unknown" and
  // keeps its shape.
  const { owGameId, gepVersion = 'unknown', mode = 'unknown', features, featureFailures } = session
  return [
    `[gep] session ${owGameId}`,
    `gep=${gepVersion}`,
    `mode=${mode}`,
    `features=${features}`,
    featureFailures > 0 && `(${featureFailures} failed)`,
    `events=${session.events}`,
    `infos=${session.infos}`,
    `unparsed=${session.unparsed}`,
    `moments=${countsText(session.moments)}`,
    `wins=${countsText(session.winVerdicts)}`,
    `clips=${session.clips}`,
    `refused=${countsText(session.refusals)}`,
    `ignored=${countsText(session.ignored)}`,
    `rounds=${countsText(session.rounds)}`,
    session.killsDiscarded > 0 && `killsWhileDead=${session.killsDiscarded}`,
    `autoClip=${session.autoClipEnabled ? 'on' : 'off'}`,
    session.elevated && 'ELEVATED',
    session.overwolfPaused.length > 0 && `paused=${session.overwolfPaused.join(',')}`,
  ]
    .filter(Boolean)
    .join(' ')
}
