/*
 * Settles the cloud copy first and then asks for a link to the id that came back, since settling
 * may give a new one.
 */
import { ref } from 'vue'
import { useI18n } from 'vue-i18n'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import { sharedClipLink } from '../../share/share-links.ts'
import { useCloudClipApi } from '../cloud-clip-api.ts'

/** Makes the link by which everybody can watch a clip. */
export function useShareLink(settledId: () => Promise<string | null>) {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const api = useCloudClipApi()
  const isLinking = ref(false)

  /** Nothing, once the player knows why. */
  async function createLink(): Promise<string | undefined> {
    isLinking.value = true
    try {
      const cloudClipId = await settledId()
      const token = cloudClipId && (await api.createShareLink(cloudClipId))
      // Shown only where there is a copy but no link. Without an id no link was asked for, and
      // useClipCopy shows its own message for a failed copy.
      if (cloudClipId && !token) toast.showError(t('pages.content.share.linkFailed'))
      return token ? sharedClipLink(token) : undefined
    } finally {
      isLinking.value = false
    }
  }

  return { isLinking, createLink }
}
