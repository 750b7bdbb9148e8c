import { reactive, ref, shallowRef, toRef } from 'vue'
import { useI18n } from 'vue-i18n'
import type { VodSettings, VodStorage } from '../../../../shared/bridge/vod.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import { useStreamSettings } from './stream-settings.ts'

type Keep = VodSettings['keepLocalVods']

/**
 * How long recordings are kept. With a shorter time, older ones would be deleted at once, so the player is asked first.
 */
export function useKeepRecordings() {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const { streaming, ofVods } = useStreamSettings()
  const keep = ofVods('keepLocalVods')
  const isAsking = ref(false)
  /** The recordings that would be deleted. Kept while the question closes. */
  const expired = shallowRef<VodStorage>()
  const wanted = ref<Keep>('forever')

  async function change(days: Keep) {
    const found = await streaming.expiredUsage(days)
    if (found?.vodCount === 0) return keep.change(days)
    wanted.value = days
    expired.value = found
    isAsking.value = found !== undefined
  }

  return {
    setting: reactive({ value: toRef(() => keep.value), change }),
    isAsking,
    wanted,
    expired,
    async confirm() {
      isAsking.value = false
      await keep.change(wanted.value)
      const { vodCount: left = 0 } = (await streaming.expiredUsage(wanted.value)) ?? {}
      if (left > 0) toast.showInfo(t('desktop.settings.streaming.keepInUse', { count: left }, left))
    },
  }
}
