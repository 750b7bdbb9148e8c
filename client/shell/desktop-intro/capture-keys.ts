/*
 * Gives the desktop intro its list of capture keys with their labels. Defaults stand in reactive
 * state from the start, and load replaces them one by one as the bridge answers; the computed list
 * follows.
 */
import { computed, reactive, ref } from 'vue'
import { useI18n } from 'vue-i18n'
import type { ElectronApi } from '../../../shared/bridge/index.ts'

const MINUTE = 60

/** What cannot be read stays as it is. */
const read = <Answer>(answer: Promise<Answer>, take: (answer: Answer) => void) => void answer.then(take, () => {})

/** The keys that capture, each with what it does. Until the host answers, they are those of a fresh install. */
export function useCaptureKeys(bridge: ElectronApi) {
  const { t } = useI18n()
  const names = reactive({ clip: 'F7', snip: 'F6', quickSnip: 'F9' })
  const clipSeconds = ref(30)

  const clipLabel = computed(() => {
    if (clipSeconds.value < MINUTE) return t('desktop.intro.capture.clipSeconds', { count: clipSeconds.value })
    // Whole minutes only: 90 seconds are 1.5 and read as 2. The number also picks the plural form.
    return t('desktop.intro.capture.clipMinutes', Math.round(clipSeconds.value / MINUTE))
  })
  // An answer without a name, or none at all, leaves the key that is already there.
  const readKey = (key: keyof typeof names, answer: Promise<{ name: string } | null | undefined>) =>
    read(answer, (hotkey) => (names[key] = hotkey?.name || names[key]))

  return {
    keys: computed(() => [
      { name: names.clip, label: clipLabel.value },
      { name: names.snip, label: t('desktop.intro.capture.snip') },
      { name: names.quickSnip, label: t('desktop.intro.capture.quickSnip') },
    ]),
    // Four independent requests, so one that fails costs only its own value. A length of zero or
    // less is ignored.
    load() {
      readKey('clip', bridge.getClipHotkey())
      readKey('snip', bridge.getCaptureHotkey())
      readKey('quickSnip', bridge.getQuickSnipHotkey())
      read(bridge.settings.getClipLength(), (seconds) => seconds > 0 && (clipSeconds.value = seconds))
    },
  }
}
