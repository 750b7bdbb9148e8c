import { computed, ref, watch } from 'vue'
import { useI18n } from 'vue-i18n'
import { httpStatusOf } from '../../../core/service/http.ts'
import { useBegun } from '../../../core/session/begun.ts'
import { useRead } from '../../../core/service/use-read.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import { useManagementApi } from '../api/management-api.ts'
import { useStaffActions } from '../frame/staff-actions.ts'

/** A mail to all creators. It can be sent to oneself first, as a test. */
export function useBroadcast() {
  const { t } = useI18n()
  const word = (key: string, values = {}) => t(`pages.mgmt.creatorBroadcast.${key}`, values)
  const toast = useKestovaToast()
  const { getCreatorBroadcastAudience, sendCreatorBroadcast, sendCreatorBroadcastTest } = useManagementApi()

  const [subject, markdown] = [ref(''), ref('')]
  /** How many creators will get it. */
  const audience = useRead(getCreatorBroadcastAudience, { isLazy: true })
  const { running, run } = useStaffActions()

  /**
   * With the same key, the service sends a text only once, even if the request is repeated because its answer was lost.
   */
  let key: string = crypto.randomUUID()
  watch([subject, markdown], () => (key = crypto.randomUUID()), { flush: 'sync' })

  const isBegun = () => (subject.value + markdown.value).trim() !== ''
  const begun = useBegun('letter to creators', () =>
    isBegun() ? { subject: subject.value, markdown: markdown.value, key } : undefined,
  )
  const left = begun.take()
  if (left) {
    subject.value = left.subject
    markdown.value = left.markdown
    key = left.key
  }

  const message = computed(() => ({ subject: subject.value.trim(), markdown: markdown.value }))
  const isWritten = computed(() => message.value.subject !== '' && markdown.value.trim() !== '')

  async function test() {
    const { sent, skippedNoEmail } = await sendCreatorBroadcastTest(message.value)
    if (sent > 0) toast.showSuccess(word('testSent'))
    else toast.showError(word(skippedNoEmail > 0 ? 'testNoEmail' : 'testError'))
  }

  async function send() {
    const { sent, recipients, skippedNoEmail: noEmail, failed } = await sendCreatorBroadcast(message.value, key)
    const summary = word('sentSummary', { sent, recipients, noEmail, failed })
    if (failed > 0 || sent === 0) toast.showWarning(summary)
    else toast.showSuccess(summary)
    // If nobody got it, the text is kept, to be sent again.
    if (sent > 0) subject.value = markdown.value = ''
  }

  return {
    subject,
    markdown,
    audience,
    running,
    isWritten,
    isBegun,
    giveUp: begun.forget,
    sendTest: () => run('test', test, word('testError')),
    send: () => run('send', send, (error) => word(httpStatusOf(error) === 409 ? 'alreadySending' : 'sendError')),
  }
}
