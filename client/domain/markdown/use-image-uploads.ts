import { ref } from 'vue'
import { useI18n } from 'vue-i18n'
import { isSvgFile } from '../../core/service/image-files.ts'
import { useKestovaToast } from '../../core/toast/use-kestova-toast.ts'

interface ImageUploadsOptions {
  upload: (file: File) => Promise<string>
  insert: (text: string) => void
  /** In the text as it stands by then. */
  replace: (part: string, next: string) => void
}

/** Puts pictures into a text. A placeholder line marks the place of each until it is uploaded. */
export function useImageUploads({ upload, insert, replace }: ImageUploadsOptions) {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const running = ref(0)

  async function addImage(file: File) {
    if (!file.type.startsWith('image/')) return
    if (isSvgFile(file)) return toast.showError(t('widgets.markdown.noSvg'))
    const place = `![Uploading ${file.name} ${Date.now().toString(36)}...](pending)`
    running.value += 1
    insert(place)
    try {
      replace(place, `![${file.name}](${await upload(file)})`)
    } catch {
      replace(place, '')
      toast.showError(t('widgets.markdown.uploadFailed'))
    } finally {
      running.value -= 1
    }
  }

  async function addImages(files: Iterable<File>) {
    for (const file of files) await addImage(file)
  }

  return { running, addImages }
}
