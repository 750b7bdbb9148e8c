/*
 * Reads from a style plan what it would change in a clip and what it has to leave out.
 */
import type { StylePlan } from '../../../../shared/bridge/overlays.ts'
import type { SkipReason } from '../../../../shared/style-packs/planning.ts'

/**
 * A plan always has a format, so only one other than 'source' counts as a change.
 */
export const changesClip = ({ overlays, sounds, captions, facecam, format, clipBox }: StylePlan) =>
  overlays.length > 0 || sounds.length > 0 || captions || facecam || format !== 'source' || clipBox !== undefined

export const lacksSounds = ({ soundsReachable, skipped }: StylePlan) =>
  !soundsReachable && skipped.some(({ soundId }) => soundId !== undefined)

/** The reasons why parts of a template are left out, each with its count. */
export function leftOut({ skipped }: StylePlan): [reason: SkipReason, count: number][] {
  // A map keeps the order in which its keys were added, so reasons are listed as they first occur:
  // a, b, a gives a with 2, then b with 1.
  const counts = new Map<SkipReason, number>()
  for (const { reason } of skipped) counts.set(reason, (counts.get(reason) ?? 0) + 1)
  return [...counts]
}
