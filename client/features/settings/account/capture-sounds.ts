import { shallowRef } from 'vue'
import { useI18n } from 'vue-i18n'
import type { CaptureSound } from '../../../../shared/bridge/settings.ts'
import { getBridge } from '../../../core/build.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'

export const CAPTURE_SOUNDS: readonly CaptureSound[] = ['clipSaved', 'autoClip', 'screenshotSaved']

/** Which chimes the desktop plays. There is nothing of it anywhere else. */
export function useCaptureSounds() {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const settings = getBridge()?.settings
  const sounds = shallowRef<Readonly<Record<CaptureSound, boolean>>>()
  settings?.getCaptureSounds().then(
    (known) => (sounds.value = known),
    () => {}, // the rows stay away
  )

  async function set(sound: CaptureSound, on: boolean) {
    const before = sounds.value
    if (!settings || !before) return
    sounds.value = { ...before, [sound]: on }
    try {
      sounds.value = await settings.setCaptureSound(sound, on)
    } catch {
      sounds.value = { ...before, [sound]: !on }
    }
    if (sounds.value[sound] !== on) toast.showError(t('pages.dashboard.account.accessibility.saveFailed'))
  }

  return { sounds, set }
}
