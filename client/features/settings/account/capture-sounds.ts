/*
 * Reads from the desktop app which capture sounds are on, and saves changes. `sounds` stays
 * undefined without a bridge or after a failed read, and `set` does nothing then. A change is
 * shown at once and then replaced by what the host answers.
 */
import { shallowRef } from 'vue'
import { useI18n } from 'vue-i18n'
import type { CaptureSound } from '../../../../shared/bridge/settings.ts'
import { getBridge } from '../../../core/build.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'

export const CAPTURE_SOUNDS: readonly CaptureSound[] = ['clipSaved', 'autoClip', 'screenshotSaved']

/** The sounds that the desktop app plays for captures. In a browser, there are none. */
export function useCaptureSounds() {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const settings = getBridge()?.settings
  const sounds = shallowRef<Readonly<Record<CaptureSound, boolean>>>()
  settings?.getCaptureSounds().then(
    (known) => (sounds.value = known),
    () => {}, // the settings for sounds are hidden then
  )

  async function set(sound: CaptureSound, on: boolean) {
    const before = sounds.value
    if (!settings || !before) return
    // A new object is assigned, because a shallow ref doesn't notice a change inside the old one.
    sounds.value = { ...before, [sound]: on }
    try {
      sounds.value = await settings.setCaptureSound(sound, on)
    } catch {
      // Puts the switch back, which also makes the check below report the failure.
      sounds.value = { ...before, [sound]: !on }
    }
    // Also catches a host that answers without an error but didn't apply the change.
    if (sounds.value[sound] !== on) toast.showError(t('pages.dashboard.account.accessibility.saveFailed'))
  }

  return { sounds, set }
}
