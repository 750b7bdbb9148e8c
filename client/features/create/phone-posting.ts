import { useSheetPresentation } from '../../widgets/overlay/use-sheet-presentation.ts'

/** Whether players may post from this device's own pictures and videos. */
export const useCanPostFromPhone = useSheetPresentation
