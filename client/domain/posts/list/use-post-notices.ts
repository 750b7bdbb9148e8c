import { ref } from 'vue'
import { useI18n } from 'vue-i18n'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import { useSubmitContentReport } from '../../reports/use-submit-content-report.ts'
import type { PostReport } from '../menu/use-post-actions.ts'
import { usePostsApi } from '../posts-api.ts'

/** What stands where a post was that the player hid or reported. */
export interface PostNotice {
  /** `reportedOnly`: the report was sent, but the post could not be hidden. */
  readonly kind: 'hidden' | 'reported' | 'reportedOnly'
  readonly reportId?: string | undefined
  readonly busy: boolean
}

/** Posts that the player no longer wants to see leave a notice behind, from which they can be brought back. */
export function usePostNotices({ closeViewOf }: { closeViewOf(postId: string): void }) {
  const { t } = useI18n()
  const api = usePostsApi()
  const { withdrawReport } = useSubmitContentReport()
  const session = useAuthenticationStore()
  const toast = useKestovaToast()
  const notices = ref<ReadonlyMap<string, PostNotice>>(new Map())

  function put(postId: string, notice: PostNotice | undefined) {
    const next = new Map(notices.value)
    if (notice) next.set(postId, notice)
    else next.delete(postId)
    notices.value = next
  }

  async function hide(postId: string) {
    const notice = { kind: 'hidden', busy: true } as const
    put(postId, notice)
    closeViewOf(postId)
    const isHidden = await api.hidePost(postId)
    put(postId, isHidden ? { ...notice, busy: false } : undefined)
    if (!isHidden) toast.showError()
  }

  async function report({ postId, reportId }: PostReport & { postId: string }) {
    const notice = { kind: 'reported', reportId, busy: true } as const
    put(postId, notice)
    closeViewOf(postId)
    const isHidden = !session.isGuest && (await api.hidePost(postId))
    put(postId, { ...notice, kind: isHidden ? 'reported' : 'reportedOnly', busy: false })
  }

  /** Answers whether the report is out of the way. */
  async function withdraw(reportId: string): Promise<boolean> {
    const outcome = await withdrawReport(reportId)
    if (outcome === 'withdrawn') return true
    toast.showError(outcome === 'actioned' ? t('social.postCard.notice.withdrawTooLate') : undefined)
    return false
  }

  async function undo(postId: string) {
    const notice = notices.value.get(postId)
    if (!notice || notice.busy) return
    put(postId, { ...notice, busy: true })
    const isFree = !notice.reportId || (await withdraw(notice.reportId))
    const isBack = isFree && (await api.unhidePost(postId))
    if (isFree && !isBack) toast.showError()
    put(postId, isBack ? undefined : { ...notice, busy: false })
  }

  return {
    noticeOf: (postId: string) => notices.value.get(postId),
    hide,
    report,
    undo,
    /** For another list. It may still bring a post that is being hidden. */
    clearNotices() {
      notices.value = new Map([...notices.value].filter(([, { busy }]) => busy))
    },
  }
}
