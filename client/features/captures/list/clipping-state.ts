import { useEventListener } from '@vueuse/core'
import { ref } from 'vue'
import { getBridge } from '../../../core/build.ts'
import { DESKTOP_SETTINGS_CLOSED } from '../../../core/navigation/settings-sheet.ts'

/**
 * Whether and with which key clips are saved, for the texts of empty lists. If something can't be read, its last value
 * stays.
 */
export function useClippingState() {
  const bridge = getBridge()
  const hotkey = ref('F7')
  const isOn = ref(true)

  async function load() {
    const [key, clipping] = await Promise.all([
      bridge?.getClipHotkey().catch(() => undefined),
      bridge?.settings.getClipping().catch(() => undefined),
    ])
    hotkey.value = key?.name || hotkey.value
    isOn.value = clipping ?? isOn.value
  }

  void load()
  useEventListener(window, DESKTOP_SETTINGS_CLOSED, load)
  return { hotkey, isOn }
}
