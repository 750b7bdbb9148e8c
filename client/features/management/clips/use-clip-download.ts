/*
 * Fetches a clip from the service and saves it as a file, or shows a toast if that fails.
 */
import { readonly, ref } from 'vue'
import { useI18n } from 'vue-i18n'
import { clipFileName } from '../../../../shared/clip-file-name.ts'
import { saveFile } from '../../../core/save-file.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import type { PublishedClip } from '../api/clips-api.ts'
import { useManagementApi } from '../api/management-api.ts'

export function useClipDownload() {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const { downloadClip } = useManagementApi()
  const downloading = ref('')

  return {
    /** The id of the clip that is being downloaded; empty if there is none. */
    downloading: readonly(downloading),
    async download(clip: PublishedClip) {
      downloading.value = clip.postId
      try {
        const { blob, fileName } = await downloadClip(clip.postId)
        // The name in the answer comes first; one is made from the clip only if that is null or
        // undefined.
        saveFile(blob, fileName ?? clipFileName(clip))
      } catch {
        toast.showError(t('pages.mgmt.clipFinder.downloadFailed'))
      } finally {
        // If clip B is started while A is still loading, the ref already holds B's id, and the end
        // of A must not clear it.
        if (downloading.value === clip.postId) downloading.value = ''
      }
    },
  }
}
