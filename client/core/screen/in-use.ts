import { hasOverlay } from '../navigation/back-dismiss.ts'
import { takesText } from './text-entry.ts'

/** The player types, or has a dialog open: what opened by itself now would get the next keys. */
export const isInUse = () => hasOverlay.value || takesText(document.activeElement)
