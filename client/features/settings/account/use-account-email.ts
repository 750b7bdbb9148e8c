/*
 * Loads the status of the account's email address and drives the form that changes it. The form
 * edits its own `text`, so a reload of the status doesn't overwrite what the player types.
 * `submit` and `resend` both go through `send`, which puts the service's answer straight into the
 * read instead of loading it again. An invalid address is reported only once the field counts as
 * touched.
 */
import { computed, reactive, ref, watch } from 'vue'
import { useI18n } from 'vue-i18n'
import { settled } from '../../../core/service/quiet.ts'
import { useRead } from '../../../core/service/use-read.ts'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import {
  emailSubmitErrorKind,
  isValidAccountEmail,
  requestEmailLink,
  useAccountEmailApi,
} from '../../../domain/account/account-email.ts'

/** The address for Kestova's mail, and the form to change it. */
export function useAccountEmail() {
  const { t } = useI18n()
  const word = (key: string, values: object = {}) => t(`pages.dashboard.account.emailField.${key}`, { ...values })
  const toast = useKestovaToast()
  const session = useAuthenticationStore()

  /** If this can't be loaded, the sign-in's address is shown. */
  const read = useRead(() => settled(useAccountEmailApi().getStatus()))
  const status = computed(() => read.data)
  const [isEditing, isTouched, isSending] = [ref(false), ref(false), ref(false)]
  const text = ref('')
  const isValid = computed(() => isValidAccountEmail(text.value.trim()))

  /** The player may open the link in the mail on another machine. Here, only the player's record changes then. */
  watch(
    () => session.currentUser,
    (user) => user && void read.refresh(),
  )

  async function send(email: string, resend: boolean) {
    // A second press during a request is dropped, not queued.
    if (isSending.value) return
    isSending.value = true
    try {
      const changed = await requestEmailLink(email, 'account', resend)
      read.put(changed)
      isEditing.value = false
      const { pendingEmail } = changed
      // Without a pending address no link is awaited, so the form closes without a message.
      if (pendingEmail) toast.showSuccess(word('linkSent', { email: pendingEmail }))
    } catch (error) {
      toast.showError(word(emailSubmitErrorKind(error) === 'rate_limited' ? 'rateLimited' : 'saveFailed'))
    } finally {
      isSending.value = false
    }
  }

  return reactive({
    status,
    isReading: computed(() => read.status === 'loading'),
    isEditing,
    isSending,
    text,
    problem: computed(() => (isTouched.value && !isValid.value ? word('invalid') : undefined)),
    // Starts with the address that still awaits confirmation, if there is one, and otherwise with
    // the current one. The field counts as untouched again, so no problem is shown right away.
    edit() {
      text.value = status.value?.pendingEmail ?? status.value?.email ?? ''
      isTouched.value = false
      isEditing.value = true
    },
    leave() {
      // Leaving an empty field isn't reported as a mistake; submitting it is.
      isTouched.value = text.value.trim() !== ''
    },
    submit() {
      isTouched.value = true
      if (isValid.value) void send(text.value.trim(), false)
    },
    resend() {
      // Uses the pending address, not the text in the form, which may have been edited since.
      if (status.value?.pendingEmail) void send(status.value.pendingEmail, true)
    },
  })
}
