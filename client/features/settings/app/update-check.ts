/*
 * Turns the state of the desktop updater into one line of text, and starts a check on request. An
 * update that is ready outranks a running check, which outranks the last result; before any
 * result, a hint is shown.
 */
import { computed, ref, shallowRef } from 'vue'
import { useI18n } from 'vue-i18n'
import type { UpdateCheck } from '../../../../shared/bridge/updater.ts'
import { useDesktopUpdater } from '../../../shell/updates/desktop-updater.ts'

/** Looks for an update when asked to, and reports the result. */
export function useUpdateCheck() {
  const { t } = useI18n()
  const { check, pending, version } = useDesktopUpdater()
  const isChecking = ref(false)
  const last = shallowRef<UpdateCheck>()

  const text = (key: string, of = '') => t(`desktop.settings.update.${key}`, { version: of })
  const status = computed(() => {
    if (pending.value) return text('ready', version.value)
    if (isChecking.value) return text('checking')
    if (!last.value) return text('hint')
    if (last.value.status === 'available') return text('available', last.value.version)
    return last.value.status === 'error' ? text('error') : text('upToDate', last.value.current)
  })

  return {
    isReady: pending,
    isChecking,
    status,
    async look() {
      isChecking.value = true
      // A check that throws keeps the previous result, so the status returns to that or to the
      // hint. Catching it here also ensures that `isChecking` is reset.
      last.value = (await check().catch(() => undefined)) ?? last.value
      isChecking.value = false
    },
  }
}
