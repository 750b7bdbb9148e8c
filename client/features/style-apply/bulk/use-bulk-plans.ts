/*
 * Asks the host for a plan for one clip after another and derives from the plans whether the
 * template can be applied. `usePlanning` starts a run and tells it whether it is still the latest.
 * Results appear while the run goes on, but `canApply` waits until it has settled.
 */
import { computed, ref, shallowRef } from 'vue'
import type { StylePlan } from '../../../../shared/bridge/overlays.ts'
import type { LibraryClip } from '../../../../shared/records/library.ts'
import { getBridge } from '../../../core/build.ts'
import { changesClip, lacksSounds } from '../choice/style-plans.ts'
import { type StyleChoice, usePlanning } from '../choice/style-choice.ts'

/** Plans what the chosen template would change in each clip, one clip after another. */
export function useBulkPlans(clips: readonly LibraryClip[], choice: StyleChoice) {
  const overlays = getBridge()?.overlays
  const plans = shallowRef<ReadonlyMap<string, StylePlan>>(new Map())
  const done = ref(0)

  async function planClip(clipId: string): Promise<StylePlan | undefined> {
    // One failing clip must not stop the others, so a rejected call counts as no plan.
    try {
      // A clip to which a template is already being applied is left out.
      if ((await overlays?.applyStatus(clipId))?.expected !== null) return undefined
      const plan = await overlays?.planStylePack({ clipId, ...choice.style() })
      return plan?.ok ? plan : undefined
    } catch {
      return undefined
    }
  }

  const { isPlanning, isSettled } = usePlanning(choice, async (isLatest) => {
    plans.value = new Map()
    done.value = 0
    if (!overlays || !choice.packId.value) return
    for (const { id } of clips) {
      const plan = await planClip(id)
      // The choice may have changed during the wait. A newer run has then cleared the plans, and
      // this one must not add to them.
      if (!isLatest()) return
      // A shallowRef notices only a new map, so the plan is added to a copy.
      if (plan) plans.value = new Map(plans.value).set(id, plan)
      // Clips without a plan count too, so a full run ends at the number of clips.
      done.value++
    }
  })

  const all = computed(() => [...plans.value.values()])
  const styleable = computed(() =>
    clips.flatMap(({ id }) => {
      const plan = plans.value.get(id)
      return plan && changesClip(plan) ? id : []
    }),
  )
  // The highest count in any one clip, not the sum: 2, 0 and 1 give 2. The leading 0 covers an
  // empty list, for which `Math.max` would return -Infinity.
  const missingImages = computed(() => Math.max(0, ...all.value.map((plan) => plan.missingImages)))

  return {
    plans,
    done,
    isPlanning,
    styleable,
    missingImages,
    lacksSounds: computed(() => all.value.some(lacksSounds)),
    canApply: computed(
      () =>
        isSettled.value &&
        choice.isUsable.value &&
        !choice.checking.value &&
        missingImages.value === 0 &&
        styleable.value.length > 0,
    ),
  }
}
