/*
 * Keeps whether the client is online and whether its version reaches the floor that the service
 * asks for. A floor comes in through `checkAppStatus`, which reads it, or straight through
 * `applyFloorChange`; both end in the same refs, from which the overlays are computed. No overlay
 * shows before `statusChecked` is set, and the offline one rules out the version one.
 */
import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import { isNewerVersion, ownVersion } from '../../../shared/version.ts'
import { isDesktop, isPhone } from '../build.ts'
import { hasUnsaved } from '../navigation/draft-guard.ts'
import { getAppConfigData, type AppConfigEntry } from './config-api.ts'
import { httpStatusOf } from './http.ts'

const DESKTOP_RECHECK_MS = 30 * 60_000
/** How long a player who is writing something may go on when their version has become too old. */
const WRITING_RECHECK_MS = 60_000

async function readVersionFloor(): Promise<AppConfigEntry> {
  if (isDesktop()) {
    const entry = await getAppConfigData('DESKTOP_MIN_VERSION').catch((error: unknown) => {
      // A 404 means that there is no floor for the desktop, so the general one counts. Other
      // failures go on to the caller.
      if (httpStatusOf(error) === 404) return undefined
      throw error
    })
    if (entry?.value) return entry
  }
  return getAppConfigData('FRONTEND_VERSION')
}

/** Whether the client is online, and recent enough for the service. */
export const useAppStatusStore = defineStore('appStatus', () => {
  const isOnline = ref(true)
  const isVersionValid = ref(true)
  const requiredVersion = ref<string | null>(null)
  const currentVersion = ref(ownVersion)
  const statusChecked = ref(false)
  const isChecking = ref(false)
  let isListening = false
  let recheck: ReturnType<typeof setTimeout> | undefined

  function applyFloorChange({ value }: AppConfigEntry) {
    if (value) requiredVersion.value = value
    // An entry without a value asks for nothing, so every version is recent enough.
    const isRecent = !value || !isNewerVersion(value, currentVersion.value)
    // At most one recheck waits, and the latest floor decides whether there is another.
    clearTimeout(recheck)
    // Only somebody not yet locked out gets this delay. With a floor of 99.0.0 and unsaved work,
    // `isVersionValid` stays true and the floor is read again after 60 seconds, which repeats
    // until the work is saved or the floor sinks.
    if (!isRecent && isVersionValid.value && hasUnsaved()) recheck = setTimeout(checkAppStatus, WRITING_RECHECK_MS)
    else isVersionValid.value = isRecent
    statusChecked.value = true
  }

  async function checkAppStatus() {
    // The online event, the timers and callers may overlap; a second check returns at once,
    // without waiting for the first.
    if (isChecking.value) return
    isChecking.value = true
    isOnline.value = navigator.onLine
    try {
      if (isOnline.value) applyFloorChange(await readVersionFloor())
    } catch {
      // A service that cannot tell its floor must never lock anyone out.
      isVersionValid.value = true
    } finally {
      statusChecked.value = true
      isChecking.value = false
    }
  }

  function setupOnlineListener() {
    if (isListening) return
    isListening = true
    window.addEventListener('online', () => {
      isOnline.value = true
      void checkAppStatus()
    })
    window.addEventListener('offline', () => {
      isOnline.value = false
    })
    if (isDesktop()) setInterval(checkAppStatus, DESKTOP_RECHECK_MS)
  }

  return {
    isOnline,
    isVersionValid,
    requiredVersion,
    currentVersion,
    statusChecked,
    isChecking,
    showOfflineOverlay: computed(() => statusChecked.value && !isOnline.value),
    showVersionOverlay: computed(() => statusChecked.value && isOnline.value && !isVersionValid.value),
    isNativePlatform: computed(isPhone),
    checkAppStatus,
    applyFloorChange,
    setupOnlineListener,
  }
})
