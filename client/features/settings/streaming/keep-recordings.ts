import { reactive, ref, shallowRef, toRef } from 'vue'
import type { VodSettings, VodStorage } from '../../../../shared/bridge/vod.ts'
import { useStreamSettings } from './stream-settings.ts'

type Keep = VodSettings['keepLocalVods']

/** How long recordings stay. Those that are too old already would go at once, so the player is asked first. */
export function useKeepRecordings() {
  const { streaming, ofVods } = useStreamSettings()
  const keep = ofVods('keepLocalVods')
  const isAsking = ref(false)
  /** What would go. It stays while the question goes away. */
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
    confirm() {
      isAsking.value = false
      return keep.change(wanted.value)
    },
  }
}
