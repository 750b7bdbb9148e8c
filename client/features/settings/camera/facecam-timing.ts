import { onScopeDispose, ref, watch } from 'vue'
import { getBridge } from '../../../core/build.ts'

const SAVE_DELAY_MS = 400

/** The delay between the chosen camera and the microphone. A change is saved once the player pauses. */
export function useFacecamTiming(deviceId: () => string) {
  const settings = getBridge()?.settings
  const offsetMs = ref(0)
  const loaded = ref(false)
  /** The name of the camera to which the delay belongs. */
  let label = ''
  let pending: ReturnType<typeof setTimeout> | undefined

  async function load(isStale: () => boolean) {
    loaded.value = false
    try {
      const offset = await settings?.getFacecamOffset()
      if (isStale()) return
      if (offset) [label, offsetMs.value] = [offset.label, offset.offsetMs]
    } catch (error) {
      console.warn('[facecam] could not read the camera offset', error)
    }
    if (!isStale()) loaded.value = true
  }

  function save() {
    clearTimeout(pending)
    pending = undefined
    settings
      ?.setFacecamOffset(offsetMs.value, label)
      .catch((error: unknown) => console.warn('[facecam] could not save the camera offset', error))
  }
  const saveNow = () => pending !== undefined && save()

  watch(
    deviceId,
    (_now, _before, onCleanup) => {
      let isStale = false
      onCleanup(() => (isStale = true))
      saveNow() // for the previous camera
      void load(() => isStale)
    },
    { immediate: true },
  )
  onScopeDispose(saveNow)

  return {
    offsetMs,
    loaded,
    change(next: number) {
      offsetMs.value = next
      clearTimeout(pending)
      pending = setTimeout(save, SAVE_DELAY_MS)
    },
    reset() {
      offsetMs.value = 0
      save()
    },
  }
}
