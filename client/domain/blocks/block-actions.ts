/*
 * Takes a block from the question to its result: `requestBlock` fills the shared dialog state, and
 * `confirmBlock` sends what stands there. Both blocking and unblocking run through `attempt`, so
 * callers get a boolean and no exception.
 */
import { ref } from 'vue'
import { useI18n } from 'vue-i18n'
import { isRateLimited } from '../../core/service/http.ts'
import { useKestovaToast } from '../../core/toast/use-kestova-toast.ts'
import { useFollowStore } from '../follows/index.ts'
import { dialogOpen, pending, requestBlock, resetBlockDialog, type BlockTarget } from './block-dialog.ts'
import { useBlockStore } from './block-store.ts'

/**
 * Replaces the follow status after a block, ending follows and open requests both ways.
 */
const STRANGERS = { following: false, followedBy: false, outgoingRequestId: null, incomingRequestId: null }

const busy = ref(false)

/** Blocks somebody after a question, and unblocks at once. Every caller shares the one question. */
export function useBlockActions() {
  const { t } = useI18n()
  const store = useBlockStore()
  const follows = useFollowStore()
  const toast = useKestovaToast()

  /** Answers whether the change took effect; a failure is told. */
  async function attempt(change: Promise<boolean>): Promise<boolean> {
    try {
      return await change
    } catch (error) {
      toast.showError(t(isRateLimited(error) ? 'blocking.rateLimited' : 'blocking.error'))
      return false
    }
  }

  async function confirmBlock() {
    if (!pending.value || busy.value) return
    // Read before the wait, since the dialog's state can be replaced or cleared meanwhile.
    const { target, options } = pending.value
    busy.value = true
    const isDone = await attempt(store.block(target.userId))
    busy.value = false
    // After a failure the dialog stays open for another try. A sign-out during the call ends here
    // too, without a message.
    if (!isDone) return
    follows.settle(target.userId, STRANGERS)
    dialogOpen.value = false
    toast.showSuccess(t('blocking.blocked', { name: target.displayName }))
    options.onBlocked?.()
  }

  async function unblock({ userId, displayName }: BlockTarget): Promise<boolean> {
    const isDone = await attempt(store.unblock(userId))
    if (isDone) toast.showSuccess(t('blocking.unblocked', { name: displayName }))
    return isDone
  }

  function cancelBlock() {
    // A request under way cannot be called back, so the dialog stays until it is answered.
    if (!busy.value) dialogOpen.value = false
  }

  return { pending, dialogOpen, busy, requestBlock, cancelBlock, resetBlockDialog, confirmBlock, unblock }
}
