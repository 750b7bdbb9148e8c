import { useSheetPresentation } from '../../widgets/overlay/use-sheet-presentation.ts'

/** Whether players can post pictures and videos from this device. */
export const useCanPostFromPhone = useSheetPresentation
