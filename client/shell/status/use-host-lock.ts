import { computed, watch } from 'vue'
import { getBridge } from '../../core/build.ts'
import { useAppStatusStore } from '../../core/service/app-status.ts'
import { useLegalModals } from '../legal/legal-modals.ts'
import { useDesktopUpdater } from '../updates/desktop-updater.ts'
import { useUpdateCheck } from './update-check.ts'

/** Why the desktop takes no captures just now. */
export function useCaptureLock() {
  const status = useAppStatusStore()
  return computed(() => (status.showVersionOverlay ? 'update' : status.showOfflineOverlay ? 'offline' : null))
}

/** Keeps the desktop told of what blocks the client, so that it refuses captures and installs what is required. */
export function useHostLock() {
  const bridge = getBridge()
  if (!bridge) return
  const status = useAppStatusStore()
  const { isReading } = useLegalModals()
  const updater = useDesktopUpdater()
  const { isOnItsWay, lookForUpdate } = useUpdateCheck()

  watch(useCaptureLock(), (reason) => void bridge.appStatus.setCaptureLock(reason).catch(() => {}), { immediate: true })
  watch(isReading, updater.reportLegalOpen, { immediate: true })
  watch(
    () => status.showVersionOverlay,
    (isForced) => {
      const isReady = updater.pending.value || updater.installing.value
      if (isForced && !isReady && !isOnItsWay.value) void lookForUpdate()
      updater.reportForced(isForced)
    },
    { immediate: true },
  )
}
