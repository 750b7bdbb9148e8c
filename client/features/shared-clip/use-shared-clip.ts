import { shallowRef, watch } from 'vue'
import { useCloudClipApi, type SharedClip } from '../../domain/cloud/index.ts'

/** The clip behind a link; null once the link is known to lead nowhere. */
export function useSharedClip(shareToken: () => string) {
  const api = useCloudClipApi()
  const clip = shallowRef<SharedClip | null>()

  watch(
    shareToken,
    async (token) => {
      clip.value = undefined
      const found = token ? await api.shared(token) : null
      if (token === shareToken()) clip.value = found
    },
    { immediate: true },
  )

  return clip
}
