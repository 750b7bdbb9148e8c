import { computed, ref } from 'vue'
import { useDesktopUpdater } from '../updates/desktop-updater.ts'

const checking = ref(false)
const checkedNotAvailable = ref(false)

/** Looks for the update that the service asks for; what came of it outlasts a dialog that hides the screen. */
export function useUpdateCheck() {
  const { status, check } = useDesktopUpdater()

  async function lookForUpdate() {
    if (checking.value) return
    checking.value = true
    const answer = await check().catch(() => undefined)
    checkedNotAvailable.value = answer?.status !== 'available'
    checking.value = false
  }

  return {
    checking,
    checkedNotAvailable,
    isOnItsWay: computed(() => ['checking', 'available', 'downloading'].includes(status.value)),
    lookForUpdate,
  }
}
