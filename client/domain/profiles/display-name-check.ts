import { watchDebounced } from '@vueuse/core'
import { computed, ref, watch, type Ref } from 'vue'
import { useI18n } from 'vue-i18n'
import { useUsersApi } from '../../core/session/users-api.ts'
import { type DisplayNameCheck, passesDisplayNameRules, validateDisplayName } from '../../../shared/display-name.ts'

const TYPING_MS = 600
/** Of these, a player who is still typing need not be told. */
const QUIET = new Set<DisplayNameCheck['kind']>(['empty', 'checking', 'ok'])

/** The verdict on a name while it is typed; whether it is free, the service tells once the typing rests. */
export function useDisplayNameCheck(name: Readonly<Ref<string>>, isOwn: (name: string) => boolean = () => false) {
  const { t } = useI18n()
  const asked = ref('')
  const isTaken = ref(false)
  const trimmed = computed(() => name.value.trim())
  const needsAnswer = computed(() => passesDisplayNameRules(trimmed.value) && !isOwn(trimmed.value))
  const check = computed(() =>
    validateDisplayName(trimmed.value, {
      checking: needsAnswer.value && asked.value !== trimmed.value,
      taken: needsAnswer.value && isTaken.value,
    }),
  )

  watch(trimmed, () => (isTaken.value = false))
  watchDebounced(
    trimmed,
    async (wanted) => {
      if (!needsAnswer.value) return
      const exists = await useUsersApi().userDisplayNameExists(wanted)
      if (wanted !== trimmed.value) return
      isTaken.value = exists
      asked.value = wanted
    },
    { debounce: TYPING_MS, immediate: true },
  )

  return {
    check,
    isOk: computed(() => check.value.kind === 'ok'),
    message: computed(() => {
      const { kind } = check.value
      if (kind === 'ok') return ''
      const count = 'remaining' in check.value ? check.value.remaining : 1
      return t(`pages.userCreate.validation.name.${kind}`, { name: trimmed.value, count }, count)
    }),
    hasError: computed(() => !QUIET.has(check.value.kind)),
    /** The service refused the name when it was to be saved. */
    markTaken() {
      asked.value = trimmed.value
      isTaken.value = true
    },
  }
}
