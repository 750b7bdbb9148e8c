import { computed, reactive, ref, shallowRef } from 'vue'
import { useI18n } from 'vue-i18n'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import {
  type EmailStatus,
  emailSubmitErrorKind,
  isValidAccountEmail,
  requestEmailLink,
  useAccountEmailApi,
} from '../../../domain/account/account-email.ts'

/** The address to which Kestova writes, and the way to another one. */
export function useAccountEmail() {
  const { t } = useI18n()
  const word = (key: string, values: object = {}) => t(`pages.dashboard.account.emailField.${key}`, { ...values })
  const toast = useKestovaToast()

  const status = shallowRef<EmailStatus>()
  const isReading = ref(true)
  const [isEditing, isTouched, isSending] = [ref(false), ref(false), ref(false)]
  const text = ref('')
  const isValid = computed(() => isValidAccountEmail(text.value.trim()))

  useAccountEmailApi()
    .getStatus()
    .then((answer) => (status.value = answer))
    .catch(() => {}) // the address of the sign-in shows instead
    .finally(() => (isReading.value = false))

  async function send(email: string, resend: boolean) {
    if (isSending.value) return
    isSending.value = true
    try {
      status.value = await requestEmailLink(email, 'account', resend)
      isEditing.value = false
      const { pendingEmail } = status.value
      if (pendingEmail) toast.showSuccess(word('linkSent', { email: pendingEmail }))
    } catch (error) {
      toast.showError(word(emailSubmitErrorKind(error) === 'rate_limited' ? 'rateLimited' : 'saveFailed'))
    } finally {
      isSending.value = false
    }
  }

  return reactive({
    status,
    isReading,
    isEditing,
    isSending,
    text,
    problem: computed(() => (isTouched.value && !isValid.value ? word('invalid') : undefined)),
    edit() {
      text.value = status.value?.pendingEmail ?? status.value?.email ?? ''
      isTouched.value = false
      isEditing.value = true
    },
    leave() {
      isTouched.value = text.value.trim() !== ''
    },
    submit() {
      isTouched.value = true
      if (isValid.value) void send(text.value.trim(), false)
    },
    resend() {
      if (status.value?.pendingEmail) void send(status.value.pendingEmail, true)
    },
  })
}
