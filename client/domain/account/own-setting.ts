import { computed, reactive, shallowRef } from 'vue'
import { useI18n } from 'vue-i18n'
import type { PlayerSettings } from '../../../shared/service/account.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { useKestovaToast } from '../../core/toast/use-kestova-toast.ts'

interface Words {
  /** Keys of the texts that say how it went. */
  readonly saved: string
  readonly failed: string
}

/**
 * One choice that is kept in the player's own record. It shows what the player has just chosen until the service has
 * answered, and from then on what is stored.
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
      toast.showSuccess(t(saved))
      return true
    } catch {
      toast.showError(t(failed))
      return false
    } finally {
      // Else a newer choice is still on its way.
      if (wanted.value === choice) wanted.value = undefined
    }
  }

  return reactive({ value, isSaving: computed(() => wanted.value !== undefined), change })
}
