import { demoMoment, type MomentKind } from '../../../../shared/style-packs/demo-moments.ts'
import type { StylePack } from '../../../../shared/style-packs/pack.ts'
import { triggersForMoment, triggerSounds } from '../../../../shared/style-packs/timing.ts'

export { demoMoment, type MomentKind, packMomentKinds } from '../../../../shared/style-packs/demo-moments.ts'

/** Left free at the clip's end, for what the moment brings. */
const DEMO_TAIL_SEC = 3

/** Places a moment soon after now, or has the preview begin anew where what it brings would not fit any more. */
export function placeDemoMoment(pack: StylePack, kind: Omit<MomentKind, 'key'>, nowSec: number, clipSec: number) {
  const offsets = triggersForMoment(pack, demoMoment(kind, 0)).flatMap((trigger) => [
    trigger.leadSec,
    ...triggerSounds(pack, trigger).map(({ offsetSec }) => offsetSec),
  ])
  const [first, last] = offsets.length > 0 ? [Math.min(...offsets), Math.max(...offsets)] : [0, 0]
  const fromSec = nowSec <= clipSec - DEMO_TAIL_SEC - (last - first) ? nowSec : 0
  return { fromSec, moment: demoMoment(kind, Math.max(0, fromSec - first)) }
}

/** True for what shows only while something happens. */
export function isMomentOnlyElement({ triggers }: StylePack, id: string): boolean {
  const holders = triggers.filter(({ elementIds }) => elementIds.includes(id))
  return holders.length > 0 && holders.every(({ on }) => 'moment' in on)
}
