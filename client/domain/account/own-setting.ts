import { computed, reactive, shallowRef } from 'vue'
import { useI18n } from 'vue-i18n'
import type { PlayerSettings } from '../../../shared/service/account.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { useKestovaToast } from '../../core/toast/use-kestova-toast.ts'

interface Words {
  /** Keys of the texts that say how it went. Without `saved`, the control alone shows a success. */
  readonly saved?: string
  readonly failed: string
}

/**
 * One setting that is stored in the player's record. A new choice shows at once; when the service has answered, the
 * stored value does.
 */
export function useOwnSetting<Name extends keyof PlayerSettings>(
  name: Name,
  unset: PlayerSettings[Name],
  { saved, failed }: Words,
) {
  type Value = PlayerSettings[Name]
  const { t } = useI18n()
  const toast = useKestovaToast()
  const session = useAuthenticationStore()
  const wanted = shallowRef<{ readonly value: Value }>()
  const value = computed(() => (wanted.value?.value ?? session.currentUser?.[name] ?? unset) as Value)

  async function change(next: Value): Promise<boolean> {
    if (next === value.value) return true
    const choice = { value: next }
    wanted.value = choice
    try {
      await session.updateCurrentUser({ [name]: next })
      if (saved) toast.showSuccess(t(saved))
      return true
    } catch {
      toast.showError(t(failed))
      return false
    } finally {
      // Unless a newer choice is being sent.
      if (wanted.value === choice) wanted.value = undefined
    }
  }

  return reactive({ value, isSaving: computed(() => wanted.value !== undefined), change })
}
