import { ref } from 'vue'
import { useI18n } from 'vue-i18n'
import { getAppConfigData, type AppConfigKey } from '../../../core/service/config-api.ts'
import { findResult } from '../../../core/service/quiet.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import { useManagementApi } from '../api/management-api.ts'
import { useFreshLoad } from '../frame/section-opened.ts'
import { useStaffActions } from '../frame/staff-actions.ts'

/**
 * One setting that all clients read. Until it is known what it says now, it can't be saved: an empty field would
 * overwrite it.
 */
export function useSetting(key: AppConfigKey, nameOf: () => string) {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const { updateAppConfigData } = useManagementApi()

  const text = ref('')
  const stored = ref<string>()
  const state = ref<'loading' | 'done' | 'error'>('loading')

  /** What it says now; nothing when it can't be read. */
  async function read(): Promise<string | undefined> {
    const answer = await findResult(getAppConfigData(key), 'Failed to load a setting:')
    if (answer.status === 'error') return undefined
    // One that nobody has ever saved is missing.
    return (answer.status === 'ok' && answer.data.value) || ''
  }

  function take(value: string) {
    const isUntouched = text.value === (stored.value ?? '')
    stored.value = value
    if (isUntouched) text.value = value
  }

  async function load() {
    state.value = 'loading'
    const value = await read()
    if (value !== undefined) take(value)
    state.value = value === undefined ? 'error' : 'done'
  }
  useFreshLoad(load)

  const { running, run } = useStaffActions(load)
  const failure = () => t('pages.mgmt.updateKey.error', { key: nameOf() })

  async function change(value: string) {
    const current = await read()
    if (current === undefined) return toast.showError(failure())
    if (current !== stored.value && current !== value) {
      take(current)
      return toast.showWarning(t('toast.changedMeanwhile'))
    }
    const answer = await updateAppConfigData({ key, value })
    if (answer?.key !== key) return toast.showError(failure())
    stored.value = answer.value ?? ''
    toast.showSuccess(t('pages.mgmt.updateKey.success', { key: nameOf() }))
  }

  return { text, stored, state, running, load, save: (value: string) => run(key, () => change(value), failure()) }
}
