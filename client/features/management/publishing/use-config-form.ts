import { useI18n } from 'vue-i18n'
import { getAppConfigData, type AppConfigKey } from '../../../core/service/config-api.ts'
import { HttpError, httpStatusOf } from '../../../core/service/http.ts'
import { useManagementApi } from '../api/management-api.ts'
import { useSharedForm } from '../frame/shared-form.ts'

interface ConfigFormOptions {
  /** The name of the setting in messages. */
  nameOf(): string
  /** Turns the typed text into a value. */
  toValue?(text: string): string
}

/** The value of a setting that applies to all clients. It may never have been saved. */
export function useConfigForm(key: AppConfigKey, { nameOf, toValue = (text) => text }: ConfigFormOptions) {
  const { t } = useI18n()
  const { updateAppConfigData } = useManagementApi()

  async function read() {
    try {
      const { value } = await getAppConfigData(key)
      return { text: value ?? '' }
    } catch (error) {
      if (httpStatusOf(error) === 404) return { text: '' }
      throw error
    }
  }

  return useSharedForm({
    empty: { text: '' },
    read,
    async save({ text }) {
      const saved = await updateAppConfigData({ key, value: toValue(text) })
      if (saved.key !== key) throw new HttpError('Another setting was saved', { status: 409 })
      return { text: saved.value ?? '' }
    },
    done: () => t('pages.mgmt.updateKey.success', { key: nameOf() }),
    failed: () => t('pages.mgmt.updateKey.error', { key: nameOf() }),
  })
}
