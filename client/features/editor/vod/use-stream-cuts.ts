import { useTimeoutFn } from '@vueuse/core'
import { computed, shallowRef } from 'vue'
import type { CutPlan } from '../../../../shared/records/vod.ts'
import { getBridge } from '../../../core/build.ts'
import { cutPlanFromSections, fitsCutPlan, sectionsFromCutPlan, type CutSection } from './cut-sections.ts'
import type { StreamSession } from './use-stream-session.ts'

/** Dragging changes the sections with every movement, so saving waits until there was none for this long. */
const SAVE_DELAY_MS = 400

/** The sections that the player cuts out of a recording. They are stored with it. */
export function useStreamCuts({ record, edit, beforeLeave }: StreamSession, durationSec: () => number) {
  /** The changed sections, shown until the host has stored them. */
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
    /** Returns false if there are more sections than the recording can store. */
    apply(next: readonly CutSection[]): boolean {
      if (!fitsCutPlan(next, durationSec())) return false
      draft.value = { plan: next.length > 0 ? cutPlanFromSections(next, durationSec()) : undefined }
      delay.start()
      return true
    },
  }
}
