/*
 * Creates the rules that decide when elements and sounds are used, and converts a rule from one
 * kind of time to another. New rules get their remaining fields from `triggerSchema`. For a
 * conversion, `retimed` chooses the new condition and `retimeTrigger` decides which duration still
 * fits it, without changing the rule that it was given.
 */
import {
  MOMENT_HOLD_MAX_SEC,
  type PackTrigger,
  type TriggerCondition,
  triggerSchema,
} from '../../../../shared/style-packs/pack.ts'

/** The possible times of a rule, in the order in which players see them. */
export const TRIGGER_TIMING_KINDS = [
  'moment',
  'firstSec',
  'fromStartSec',
  'lastSec',
  'fromStartPct',
  'lastPct',
  'wholeClip',
] as const
export type TimingKind = (typeof TRIGGER_TIMING_KINDS)[number]

/** The length of clip for which seconds and shares are converted into each other. */
const RETIME_REFERENCE_SEC = 30
const DEFAULT_FIRST_SEC = 3
const NEW_RULE_HOLD_SEC = 1

export const makeTrigger = (on: TriggerCondition, elementIds: readonly string[]): PackTrigger =>
  triggerSchema.parse({ elementIds, on })

/**
 * A visible element needs a time to stay, here one second. A rule with only a sound has no
 * duration.
 */
export const newMomentRule = (id: string, isSound: boolean): PackTrigger => ({
  ...makeTrigger({ moment: 'kill' }, [id]),
  ...(!isSound && { durationSec: NEW_RULE_HOLD_SEC }),
})

export const timingKindOf = (on: TriggerCondition): TimingKind =>
  TRIGGER_TIMING_KINDS.find((kind) => kind in on) ?? 'moment'

/** Changes the kind of time of a rule, and keeps the time itself as similar as possible. */
export function retimeTrigger(trigger: PackTrigger, kind: TimingKind): PackTrigger {
  const { durationSec, durationPct, ...rest } = trigger
  const wasMoment = 'moment' in trigger.on
  const isMoment = kind === 'moment'
  const endsItself = kind === 'wholeClip' || kind === 'firstSec'
  // The whole clip and the first seconds define their own end, and the duration of a moment isn't
  // carried over to a time in the clip.
  const losesHold = endsItself || (wasMoment && !isMoment)
  // A duration that is too long for a moment is dropped, not shortened.
  const keepsSec = !losesHold && !(isMoment && (durationSec ?? 0) > MOMENT_HOLD_MAX_SEC)
  return {
    ...rest,
    on: retimed(trigger, kind),
    ...(keepsSec && durationSec !== undefined && { durationSec }),
    ...(!losesHold && !isMoment && durationPct !== undefined && { durationPct }),
  }
}

function retimed({ on, durationSec }: PackTrigger, kind: TimingKind): TriggerCondition {
  switch (kind) {
    case 'moment':
      return { moment: 'kill' }
    case 'wholeClip':
      return { wholeClip: true }
    case 'firstSec':
      if ('lastSec' in on) return { firstSec: on.lastSec }
      // Four seconds from any start become the first four seconds. A moment's duration isn't used,
      // so that gives 3.
      return { firstSec: ('moment' in on ? undefined : durationSec) ?? DEFAULT_FIRST_SEC }
    case 'fromStartSec':
      return { fromStartSec: 'fromStartPct' in on ? on.fromStartPct * RETIME_REFERENCE_SEC : 0 }
    case 'lastSec':
      return { lastSec: 'lastPct' in on ? on.lastPct * RETIME_REFERENCE_SEC : 5 }
    case 'fromStartPct':
      // 12 seconds become 12 / 30 = 0.4, and 45 are limited to 0.99, so that the start stays
      // before the end of the clip.
      return { fromStartPct: 'fromStartSec' in on ? Math.min(0.99, on.fromStartSec / RETIME_REFERENCE_SEC) : 0 }
    case 'lastPct':
      return { lastPct: 'lastSec' in on ? Math.min(1, on.lastSec / RETIME_REFERENCE_SEC) : 0.2 }
  }
}
