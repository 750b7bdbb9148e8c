import { useTimeoutFn } from '@vueuse/core'
import { computed, shallowRef } from 'vue'
import type { CutPlan } from '../../../../shared/records/vod.ts'
import { getBridge } from '../../../core/build.ts'
import { cutPlanFromSections, fitsCutPlan, sectionsFromCutPlan, type CutSection } from './cut-sections.ts'
import type { StreamSession } from './use-stream-session.ts'

/** A drag changes the cuts with every move. */
const SAVE_DELAY_MS = 400

/** The sections that the player cuts out of a recording, kept with it. */
export function useStreamCuts({ record, edit, beforeLeave }: StreamSession, durationSec: () => number) {
  /** Shows until the host has answered. */
  const draft = shallowRef<{ plan: CutPlan | undefined }>()
  const sections = computed(() =>
    sectionsFromCutPlan(draft.value ? draft.value.plan : record.value?.cuts, durationSec()),
  )

  async function save() {
    const saved = draft.value
    if (!saved || !record.value) return
    await edit({ cuts: saved.plan }, async (id) => getBridge()?.vod?.setCuts(id, saved.plan ?? null))
    if (draft.value === saved) draft.value = undefined
  }
  const delay = useTimeoutFn(save, SAVE_DELAY_MS, { immediate: false })

  beforeLeave(() => {
    if (delay.isPending.value) void save()
    delay.stop()
    draft.value = undefined
  })

  return {
    sections,
    /** False when the recording cannot keep so many. */
    apply(next: readonly CutSection[]): boolean {
      if (!fitsCutPlan(next, durationSec())) return false
      draft.value = { plan: next.length > 0 ? cutPlanFromSections(next, durationSec()) : undefined }
      delay.start()
      return true
    },
  }
}
