/*
 * Keeps the selection of friends and sends them the clip: the id of the cloud copy is settled
 * first, then the share request goes out, and its result reaches the caller or, after the screen
 * has closed, a toast. The selection is emptied only after a successful answer.
 */
import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import { useI18n } from 'vue-i18n'
import { useGuestGate } from '../../../core/session/guest-gate.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import { cloudClipShareApi, MAX_SHARE_RECIPIENTS, type ShareResult } from './clip-share-api.ts'
import { useShareNotice } from './use-share-notice.ts'

/** Picks friends and sends them the clip. The picks stay until that has worked. */
export function useClipSending(
  settledId: () => Promise<string | null>,
  onShared: (result: ShareResult, isSameClip: boolean) => void,
) {
  const { t } = useI18n()
  const text = (name: string, values = {}) => t(`pages.content.share.${name}`, values)
  const toast = useKestovaToast()
  const tellResult = useShareNotice()
  const { requireAccount } = useGuestGate()
  const picked = shallowRef<readonly string[]>([])
  const isSending = ref(false)
  const isFull = computed(() => picked.value.length >= MAX_SHARE_RECIPIENTS)
  let isClosed = false
  onScopeDispose(() => (isClosed = true))

  function toggle(userId: string) {
    // Each change puts a new array in place and never alters the old one: shallowRef notices only
    // that, and deliver compares the arrays by identity.
    if (picked.value.includes(userId)) picked.value = picked.value.filter((each) => each !== userId)
    else if (!isFull.value) picked.value = [...picked.value, userId]
  }

  async function deliver(recipientIds: readonly string[]) {
    const cloudClipId = await settledId()
    if (!cloudClipId) return
    const result = await cloudClipShareApi().share(cloudClipId, recipientIds)
    if (!result) return toast.showError(text('noneDelivered'))
    // Nobody listens any more to a screen that was closed meanwhile.
    if (isClosed) return tellResult(result)
    // Compared by identity, so this is true only if the selection wasn't replaced during the
    // sending. Picks that were changed meanwhile are kept.
    const isSameClip = picked.value === recipientIds
    if (isSameClip) picked.value = []
    onShared(result, isSameClip)
  }

  async function send() {
    // The account is asked for last, so a click without picks or during a sending doesn't get that
    // far.
    if (isSending.value || picked.value.length === 0 || !requireAccount('share_clip')) return
    isSending.value = true
    await deliver(picked.value).finally(() => (isSending.value = false))
  }

  function sendLabel(isInCloud: boolean) {
    if (isSending.value) return text('sending')
    if (!isInCloud) return text('saveAndShare')
    const count = picked.value.length
    return count > 0 ? text('sendCount', { count }) : text('send')
  }

  return { picked, isFull, isSending, toggle, send, sendLabel }
}
