import { ref, shallowRef } from 'vue'
import { useI18n } from 'vue-i18n'
import { useNumberedList } from '../../../core/service/numbered-list.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import type { GameTitle, TitleReviewReason, TitleToReview } from '../api/games-api.ts'
import { useManagementApi } from '../api/management-api.ts'
import { onSectionFirstOpen } from '../frame/section-opened.ts'
import { useStaffActions } from '../frame/staff-actions.ts'

const PAGE_SIZE = 10

/** The titles that the service couldn't decide about, and the decisions of staff. */
export function useTitleReview() {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const api = useManagementApi()

  const reason = ref<TitleReviewReason | ''>('')
  const list = useNumberedList<TitleToReview>({
    read: (page, size, search) => api.getGameTitleReviewQueue(page, size, search, reason.value),
    size: PAGE_SIZE,
    filters: [reason],
  })
  onSectionFirstOpen(list.load)

  const { running, run } = useStaffActions(list.load)
  const decide = (name: string, change: () => Promise<unknown>) =>
    run(
      name,
      async () => {
        await change()
        toast.showSuccess(t(`pages.mgmt.gameTitles.${name}Success`))
        await list.load()
      },
      t('pages.mgmt.gameTitles.actionError'),
    )

  /**
   * What the dialog is open for: without a source, choosing a title to merge away; with one, the title to merge it
   * into.
   */
  const picker = shallowRef<{ readonly source?: GameTitle }>({})
  const isPicking = ref(false)

  function pick(source?: GameTitle) {
    picker.value = source ? { source } : {}
    isPicking.value = true
  }

  async function merge(source: GameTitle, target: GameTitle) {
    if (source.titleId === target.titleId) return
    const used = picker.value
    await decide('merge', () => api.mergeGameTitles(source.titleId, target.titleId))
    // The dialog may have been opened for another title meanwhile.
    if (picker.value === used) isPicking.value = false
  }

  return {
    reason,
    list,
    running,
    picker,
    isPicking,
    pick,
    merge,
    choose: (title: GameTitle) => (picker.value.source ? merge(picker.value.source, title) : pick(title)),
    confirm: ({ titleId }: GameTitle) => decide('confirm', () => api.confirmGameTitle(titleId)),
    split: (externalGameId: string) => decide('split', () => api.splitGameTitleListing(externalGameId)),
  }
}
