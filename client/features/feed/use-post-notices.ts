import { ref } from 'vue'
import { useI18n } from 'vue-i18n'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { useKestovaToast } from '../../core/toast/use-kestova-toast.ts'
import { usePostsApi } from '../../domain/posts/posts-api.ts'
import { useSubmitContentReport } from '../../domain/reports/use-submit-content-report.ts'
import type { ListedItem } from './feed-item.ts'

/** What stands where a post was that the player hid or reported. */
export interface PostNotice {
  /** `reportedOnly`: the report was sent, but the post could not be hidden. */
  readonly kind: 'hidden' | 'reported' | 'reportedOnly'
  readonly reportId: string | null
  readonly busy: boolean
}

interface Collaborators {
  /** Takes away what else shows the post. */
  dropOtherCopies(item: ListedItem): void
}

/** Posts that the player no longer wants to see leave a notice behind, from which they can be brought back. */
export function usePostNotices({ dropOtherCopies }: Collaborators) {
  const { t } = useI18n()
  const api = usePostsApi()
  const { withdrawReport } = useSubmitContentReport()
  const session = useAuthenticationStore()
  const toast = useKestovaToast()
  const notices = ref<ReadonlyMap<string, PostNotice>>(new Map())

  function put({ renderKey }: ListedItem, notice: PostNotice | undefined) {
    const next = new Map(notices.value)
    if (notice) next.set(renderKey, notice)
    else next.delete(renderKey)
    notices.value = next
  }

  async function hide(item: ListedItem) {
    const notice = { kind: 'hidden', reportId: null, busy: true } as const
    put(item, notice)
    dropOtherCopies(item)
    const isHidden = await api.hidePost(item.itemId)
    if (!notices.value.has(item.renderKey)) return // the list was replaced meanwhile
    put(item, isHidden ? { ...notice, busy: false } : undefined)
    if (!isHidden) toast.showError()
  }

  async function report(item: ListedItem, reportId: string | null) {
    const notice = { kind: 'reported', reportId, busy: true } as const
    put(item, notice)
    dropOtherCopies(item)
    const isHidden = !session.isGuest && (await api.hidePost(item.itemId))
    if (notices.value.has(item.renderKey)) {
      put(item, { ...notice, kind: isHidden ? 'reported' : 'reportedOnly', busy: false })
    }
  }

  /** Answers whether the report is out of the way. */
  async function withdraw(reportId: string): Promise<boolean> {
    const outcome = await withdrawReport(reportId)
    if (outcome === 'withdrawn') return true
    toast.showError(outcome === 'actioned' ? t('social.postCard.notice.withdrawTooLate') : undefined)
    return false
  }

  async function undo(item: ListedItem) {
    const notice = notices.value.get(item.renderKey)
    if (!notice || notice.busy) return
    put(item, { ...notice, busy: true })
    const isFree = !notice.reportId || (await withdraw(notice.reportId))
    const isBack = isFree && (await api.unhidePost(item.itemId))
    if (isFree && !isBack) toast.showError()
    if (!notices.value.has(item.renderKey)) return
    put(item, isBack ? undefined : { ...notice, busy: false })
  }

  return {
    notices,
    hide,
    report,
    undo,
    clear() {
      notices.value = new Map()
    },
  }
}
