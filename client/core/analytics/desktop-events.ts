/*
 * Turns the telemetry that the desktop reports into analytics events. Each action's name is looked
 * up in a table, and one without an entry is not counted. The fields are then picked and renamed
 * by kind of action, with small helpers deciding whether a doubtful value is left out.
 */
import type { CaptureAction } from '../../../shared/bridge/shell.ts'
import { onTelemetry } from '../desktop/capture-actions.ts'
import { captureEvent } from './analytics.ts'

type Properties = Record<string, unknown>

/**
 * An action added here without its own case in propertiesOf gets the properties of a capture.
 */
const events: Readonly<Record<string, string>> = {
  clip: 'desktop_clip_captured',
  auto_clip: 'desktop_auto_clip_captured',
  snip: 'desktop_snip_captured',
  gep_session: 'desktop_gep_session',
  pad_binding_set: 'desktop_pad_binding_set',
  first_launch: 'app_first_launch',
}

/** Counts of a play session, each by the word before its events' names. */
const countMaps = { moments: 'moment', winVerdicts: 'win', refusals: 'refused', ignored: 'ignored', rounds: 'round' }

/**
 * Leaves out every falsy value, so 0 and an empty text vanish as well.
 */
const whenSet = (name: string, value: unknown): Properties => (value ? { [name]: value } : {})
/**
 * Keeps 0, for numbers where zero is an answer of its own.
 */
const whenNumber = (name: string, value: unknown): Properties => (typeof value === 'number' ? { [name]: value } : {})
const rounded = (value: unknown) => (typeof value === 'number' ? Math.round(value) : undefined)

/**
 * Object() makes an empty record of a missing one, which then adds nothing. With the prefix "win",
 * { "Team A": 2 } becomes win_Team_A: 2. Names that differ only in their punctuation end up as one
 * key, and the last count stays.
 */
const countsOf = (counts: unknown, prefix: string): Properties =>
  Object.fromEntries(
    Object.entries(Object(counts)).map(([name, count]) => [`${prefix}_${name.replace(/[^a-z0-9]+/gi, '_')}`, count]),
  )

/**
 * The count maps are flattened into the same record as the fixed fields, since each count becomes
 * a property of its own. Fields read without a helper may be undefined, and JSON then omits them.
 */
const sessionProperties = (session: CaptureAction): Properties => ({
  ...whenSet('game', session['game']),
  ow_game_id: session['owGameId'],
  ...whenSet('gep_version', session['gepVersion']),
  ...whenSet('mode', session['mode']),
  duration_sec: session['durationSec'],
  features: session['features'],
  feature_failures: session['featureFailures'],
  events: session['events'],
  infos: session['infos'],
  unparsed: session['unparsed'],
  clips: session['clips'],
  elevated: session['elevated'],
  errors: session['errors'],
  auto_clip_enabled: session['autoClipEnabled'],
  overwolf_paused: session['overwolfPaused'],
  ...Object.assign({}, ...Object.entries(countMaps).map(([name, prefix]) => countsOf(session[name], prefix))),
  ...whenNumber('win_outcome_lead_sec', session['winOutcomeLeadSec']),
  ...whenNumber('kills_discarded_dead', session['killsDiscarded']),
})

/**
 * Rounding comes before the check, so a duration of 0.4 seconds becomes 0 and is left out, while a
 * kill span of 0.4 is sent as 0.
 */
const captureProperties = (capture: CaptureAction): Properties => ({
  source: capture['source'],
  outcome: capture['outcome'],
  ...whenSet('game', capture['game']),
  ...whenSet('duration_sec', rounded(capture['durationSec'])),
  ...whenSet('trigger', capture['trigger']),
  ...whenSet('mode', capture['mode']),
  ...whenNumber('kills_shown', capture['killsShown']),
  ...whenNumber('kills_in_round', capture['killsInRound']),
  ...whenNumber('kill_span_sec', rounded(capture['killSpanSec'])),
  ...whenSet('failure_reason', capture['failureReason']),
  ...whenSet('input', capture['input']),
  ...whenSet('pad_type', capture['padType']),
})

function propertiesOf(action: CaptureAction): Properties {
  switch (action.action) {
    case 'gep_session':
      return sessionProperties(action)
    case 'first_launch':
      return { app_version: action['appVersion'], locale: action['locale'] }
    case 'pad_binding_set':
      return {
        target: action['target'],
        buttons: action['buttons'],
        hold_ms: action['holdMs'],
        ...whenSet('pad_type', action['padType']),
      }
    // Clips, automatic clips and snips all arrive here.
    default:
      return captureProperties(action)
  }
}

/** Counts what the desktop reports of captures and play sessions. */
export const countDesktopActions = () =>
  onTelemetry((action) => {
    // Looked up first, so no properties are built for an action that is not counted.
    const event = events[action.action]
    if (event) captureEvent(event, propertiesOf(action))
  })
