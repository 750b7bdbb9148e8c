import { useFileDialog } from '@vueuse/core'
import { isAllowedImageFile, isSvgFile, PICTURE_TYPES } from '../../core/service/image-files.ts'
import { useKestovaToast } from '../../core/toast/use-kestova-toast.ts'

/** Lets the player choose a picture from their files. `refusal` tells which ones fit. */
export function usePictureDialog(refusal: () => string, use: (picture: File) => void) {
  const toast = useKestovaToast()
  const { open, onChange } = useFileDialog({ accept: PICTURE_TYPES, multiple: false, reset: true })
  onChange((files) => {
    const [file] = files ?? []
    if (!file) return
    if (isSvgFile(file) || !isAllowedImageFile(file)) toast.showError(refusal())
    else use(file)
  })
  return () => open()
}
