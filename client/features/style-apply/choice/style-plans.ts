import type { StylePlan } from '../../../../shared/bridge/overlays.ts'
import type { SkipReason } from '../../../../shared/style-packs/planning.ts'

/** Whether a template makes anything new of a clip. */
export const changesClip = ({ overlays, sounds, captions, facecam, format, clipBox }: StylePlan) =>
  overlays.length > 0 || sounds.length > 0 || captions || facecam || format !== 'source' || clipBox !== undefined

export const lacksSounds = ({ soundsReachable, skipped }: StylePlan) =>
  !soundsReachable && skipped.some(({ soundId }) => soundId !== undefined)

/** What is left out, each reason once with its count. */
export function leftOut({ skipped }: StylePlan): [reason: SkipReason, count: number][] {
  const counts = new Map<SkipReason, number>()
  for (const { reason } of skipped) counts.set(reason, (counts.get(reason) ?? 0) + 1)
  return [...counts]
}
