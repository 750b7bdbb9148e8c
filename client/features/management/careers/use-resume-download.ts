/*
 * Downloads resumes and tracks which are under way, so that several can run side by side but not
 * twice for the same application.
 */
import { ref } from 'vue'
import { useI18n } from 'vue-i18n'
import { saveFile } from '../../../core/save-file.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import { useCareersApi } from '../../../domain/careers/careers-api.ts'

export function useResumeDownload() {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const { downloadResume } = useCareersApi()
  /** The ids of applications whose resume is being downloaded. */
  const downloading = ref<ReadonlySet<string>>(new Set())

  async function download(id: string) {
    if (downloading.value.has(id)) return
    // Replaces the set, as its type is read-only.
    downloading.value = new Set([...downloading.value, id])
    try {
      const { blob, fileName } = await downloadResume(id)
      saveFile(blob, fileName)
    } catch {
      toast.showError(t('pages.careers.mgmt.applications.downloadError'))
    }
    // Runs after success and failure alike. It starts from the current set, so downloads begun in
    // the meantime stay in it.
    downloading.value = new Set([...downloading.value].filter((each) => each !== id))
  }

  return { downloading, download }
}
