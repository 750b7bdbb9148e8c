/*
 * Converts rules to bars measured in seconds, and a dragged bar back to changes of rule fields.
 * The bars come from ruleSpans, edgeLimits says how far their ends may go, and spanEditChanges
 * compares a bar before and after a drag. Nothing here modifies a rule: the changes are returned
 * as paths and values for the caller to apply. Shares of the clip stay shares and seconds stay
 * seconds, so a drag never changes the unit in which a rule is written.
 */
import { clamp } from '../../../../shared/clamp.ts'
import type { PackMoment } from '../../../../shared/style-packs/moment-texts.ts'
import {
  type CameraRange,
  MOMENT_HOLD_MAX_SEC,
  type PackTrigger,
  type TriggerCondition,
} from '../../../../shared/style-packs/pack.ts'
import {
  DEFAULT_HOLD_SEC,
  triggerHoldSec,
  triggerMatchesMoment,
  triggerStartSec,
} from '../../../../shared/style-packs/timing.ts'

/** Calculates the bars of rules on a timeline, and how dragging a bar changes its rule. */

export interface RuleSpan {
  startSec: number
  endSec: number
  editable: boolean
  /** The start can be dragged, too. */
  movable: boolean
  /** The time of the moment that causes the rule. */
  momentAtSec?: number
}

/** A field of a rule and its new value. Undefined removes the field. */
export type RuleChange = readonly [path: string, value: unknown]

type Rule = PackTrigger | CameraRange

/**
 * Also the lowest value that a drag can write to firstSec, lastSec or durationSec.
 */
export const MIN_SPAN_SEC = 0.2
/**
 * Smaller shifts of the start count as none, so floating-point noise doesn't change a rule.
 */
const STILL = 1e-9

const tenths = (value: number) => Math.round(value * 10) / 10
const thousandths = (value: number) => Math.round(value * 1000) / 1000

export function ruleSpans(rule: Rule, clipSec: number, moments: readonly PackMoment[] = []): RuleSpan[] {
  const { on } = rule
  // Gives a list so that a bar starting at or after the clip's end can simply be left out.
  const span = (startSec: number, more: Omit<RuleSpan, 'startSec' | 'endSec'>) =>
    startSec < clipSec ? [{ startSec, endSec: startSec + triggerHoldSec(rule, clipSec, startSec), ...more }] : []
  if ('moment' in on) {
    // A rule without this field starts at the moment itself. The start is held at 0 below: a
    // moment at 4 with a lead of -6 would otherwise begin at -2.
    const leadSec = 'leadSec' in rule ? rule.leadSec : 0
    return moments
      .filter((moment) => triggerMatchesMoment(on, moment))
      .flatMap(({ atSec }) =>
        span(Math.max(0, atSec + leadSec), { editable: true, movable: false, momentAtSec: atSec }),
      )
  }
  const editable = !('wholeClip' in on)
  // A firstSec bar is tied to the clip's beginning, so only its end can be dragged.
  return span(triggerStartSec(rule, clipSec) ?? 0, { editable, movable: editable && !('firstSec' in on) })
}

/** The limits for both ends of a bar. */
export function edgeLimits({ startSec, endSec, momentAtSec }: RuleSpan, clipSec: number) {
  // For a moment the hold is limited, too, counted from the bar's start. Near the clip's end the
  // lower limit gives way: a bar starting at 19.9 of 20 gets 20 for both limits.
  const last = momentAtSec === undefined ? clipSec : Math.min(clipSec, startSec + MOMENT_HOLD_MAX_SEC)
  return {
    start: { min: 0, max: Math.max(0, endSec - MIN_SPAN_SEC) },
    end: { min: Math.min(last, startSec + MIN_SPAN_SEC), max: last },
  }
}

type Edge = 'start' | 'end' | 'move'
type Stretch = Pick<RuleSpan, 'startSec' | 'endSec'>

export function spanEditChanges(
  rule: Rule,
  before: Stretch,
  after: Stretch,
  edge: Edge,
  clipSec: number,
): RuleChange[] {
  const { on } = rule
  const lengthSec = after.endSec - after.startSec
  if ('wholeClip' in on) return []
  if (edge !== 'end' && ('moment' in on || 'firstSec' in on)) return []
  if ('firstSec' in on) return [['on', { firstSec: tenths(Math.max(MIN_SPAN_SEC, lengthSec)) }]]
  if (edge === 'end') return [holdChange(rule, lengthSec, clipSec)]
  const delta = after.startSec - before.startSec
  if (Math.abs(delta) < STILL) return []
  // Dragging the start must leave the end in place, so the hold shrinks by as much as the start
  // moves: from 5 to 6, a hold of 5 becomes 4. A move keeps the hold, and a rule that lasts until
  // the clip's end has none to adjust.
  const held = edge === 'start' ? ownHoldSec(rule, clipSec) : undefined
  return [['on', shifted(on, delta, clipSec)], ...(held === undefined ? [] : [holdChange(rule, held - delta, clipSec)])]
}

/** The rule's own duration; undefined if it always lasts until the clip's end. */
function ownHoldSec({ on, durationPct, durationSec }: Rule, clipSec: number): number | undefined {
  if (durationPct !== undefined) return durationPct * clipSec
  return durationSec ?? ('lastSec' in on || 'lastPct' in on ? undefined : DEFAULT_HOLD_SEC)
}

function holdChange({ on, durationPct }: Rule, lengthSec: number, clipSec: number): RuleChange {
  // A length of 5 seconds in a clip of 20 is written as 0.25.
  if (durationPct !== undefined) return ['durationPct', thousandths(clamp(lengthSec / clipSec, 0.001, 1))]
  return ['durationSec', tenths(clamp(lengthSec, MIN_SPAN_SEC, 'moment' in on ? MOMENT_HOLD_MAX_SEC : Infinity))]
}

function shifted(on: TriggerCondition, delta: number, clipSec: number): TriggerCondition {
  if ('fromStartSec' in on) return { fromStartSec: tenths(Math.max(0, on.fromStartSec + delta)) }
  if ('fromStartPct' in on) return { fromStartPct: thousandths(clamp(on.fromStartPct + delta / clipSec, 0, 0.99)) }
  // Counted back from the clip's end, so a later start means a smaller number: 1 second later
  // turns 15 into 14.
  if ('lastSec' in on) return { lastSec: tenths(Math.max(MIN_SPAN_SEC, on.lastSec - delta)) }
  if ('lastPct' in on) return { lastPct: thousandths(clamp(on.lastPct - delta / clipSec, 0.001, 1)) }
  return on
}
