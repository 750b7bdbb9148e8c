/*
 * Backs the section for game icons with a filtered, paged list and the four changes that staff can
 * make to an icon. Every change goes through `act`, which runs it under the icon's id, loads the
 * list again and only then reports success. The first load waits until the section is opened.
 */
import { ref } from 'vue'
import { useI18n } from 'vue-i18n'
import { useNumberedList } from '../../../core/service/numbered-list.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import type { GameIcon, GameIconChange, GameIconStatus } from '../api/games-api.ts'
import { useManagementApi } from '../api/management-api.ts'
import { askFirst } from '../frame/questions.ts'
import { onSectionFirstOpen } from '../frame/section-opened.ts'
import { useStaffActions } from '../frame/staff-actions.ts'

const PAGE_SIZE = 24

/** The icons sent by players' computers, and the actions of staff. Only one change is made at a time. */
export function useGameIcons() {
  const { t } = useI18n()
  const word = (key: string, values = {}) => t(`pages.mgmt.gameIcons.${key}`, values)
  const toast = useKestovaToast()
  const api = useManagementApi()

  const status = ref<GameIconStatus | ''>('')
  // `read` takes the status when it is called, so each load uses the current filter.
  const list = useNumberedList<GameIcon>({
    read: (page, size) => api.listGameIcons(status.value, page, size),
    size: PAGE_SIZE,
    filters: [status],
  })
  onSectionFirstOpen(list.load)

  // Uses `decide`, so a 409 is reported as somebody else's decision instead of with the failure
  // text.
  const { running, decide } = useStaffActions(list.load)

  /** Shows the message after the list has been updated. */
  const act = (icon: GameIcon, change: () => Promise<unknown>, { done = '', failure = 'updateError' } = {}) =>
    decide(
      icon.gameProcessIconId,
      async () => {
        await change()
        await list.load()
        // Without `done`, as in `update`, success stays silent. The message is also left out if
        // the list didn't end up as "done" after loading.
        if (done && list.status === 'done') toast.showSuccess(word(done, { name: icon.displayName }))
      },
      word(failure),
    )

  return {
    word,
    status,
    list,
    /** The icon that is being changed. */
    running,
    update: (icon: GameIcon, change: GameIconChange) =>
      act(icon, () => api.updateGameIcon(icon.gameProcessIconId, change)),
    // Nothing is sent from here directly: `act` is handed to the question as its `run`.
    reject: (icon: GameIcon) =>
      askFirst({
        title: word('rejectTitle'),
        message: word('rejectMessage', { name: icon.displayName }),
        severity: 'warn',
        confirmLabel: word('reject'),
        run: () => act(icon, () => api.rejectGameIcon(icon.gameProcessIconId), { done: 'rejected' }),
      }),
    reopen: (icon: GameIcon) => act(icon, () => api.reopenGameIcon(icon.gameProcessIconId), { done: 'reopened' }),
    replace: (icon: GameIcon, file: File) =>
      act(icon, () => api.replaceGameIcon(icon.gameProcessIconId, file), { done: 'replaced', failure: 'replaceError' }),
  }
}
