import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { useI18n } from 'vue-i18n'
import { createTurns } from '../../../core/service/turns.ts'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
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
  const session = useAuthenticationStore()
  const inTurn = createTurns()

  const status = shallowRef<EmailStatus>()
  const isReading = ref(true)
  const [isEditing, isTouched, isSending] = [ref(false), ref(false), ref(false)]
  const text = ref('')
  const isValid = computed(() => isValidAccountEmail(text.value.trim()))

  async function read() {
    const answer = await inTurn(useAccountEmailApi().getStatus).catch(() => undefined)
    if (answer) status.value = answer // else the address of the sign-in shows
    isReading.value = false
  }
  void read()
  /** The link may be opened on another machine. All that is heard of it here is that the player's record is new. */
  watch(
    () => session.currentUser,
    (user) => user && void read(),
  )

  async function send(email: string, resend: boolean) {
    if (isSending.value) return
    isSending.value = true
    try {
      status.value = await inTurn(() => requestEmailLink(email, 'account', resend))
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
