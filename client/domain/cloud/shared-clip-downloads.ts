import { watch } from 'vue'
import { getBridge } from '../../core/build.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'

/** Clips that friends shared come to this machine, where the player wants that. */
export function useSharedClipDownloads() {
  const store = useAuthenticationStore()
  watch(
    () => store.currentUser?.userId,
    (userId) => {
      if (!userId) return
      const wanted = store.currentUser?.autoDownloadSharedDesktop ?? false
      getBridge()
        ?.media.downloadSharedClips(wanted)
        .catch(() => {})
    },
    { immediate: true },
  )
}
