import { useEventListener } from '@vueuse/core'
import { takesText } from '../../core/screen/text-entry.ts'

export interface LightboxKeys {
  /** Something else covers the viewer and gets the keys. */
  isCovered: () => boolean
  step: (direction: -1 | 1) => void
  addMarker: () => void
  togglePlay: () => void
  /** For stream recordings. */
  addCut: () => void
  zoom: (factor: number) => void
}

const ZOOMS: Readonly<Record<string, number>> = { '+': 2, '=': 2, '-': 0.5 }

const isField = (element: Element | null) => takesText(element) || element?.matches('input') === true

/** The viewer's keyboard shortcuts. They work wherever the focus is, except in text fields. */
export function useLightboxKeys({ isCovered, step, addMarker, togglePlay, addCut, zoom }: LightboxKeys) {
  useEventListener(document, 'keydown', (event) => {
    if (isCovered() || event.defaultPrevented) return
    const { activeElement } = document
    const isPlain = !event.ctrlKey && !event.metaKey && !event.altKey

    if (takesText(activeElement)) return
    if (event.key === 'ArrowLeft' || event.key === 'ArrowRight') {
      if (!isField(activeElement)) step(event.key === 'ArrowLeft' ? -1 : 1)
    } else if (event.key.toLowerCase() === 'm' && isPlain) {
      event.preventDefault() // the field for the marker's name gets the focus, and would get the key, too
      addMarker()
    } else if (event.key.toLowerCase() === 'c' && isPlain) {
      addCut()
    } else if (ZOOMS[event.key] && isPlain) {
      zoom(ZOOMS[event.key] ?? 1)
    } else if (event.key === ' ' && !isField(activeElement) && !activeElement?.closest('button, a')) {
      event.preventDefault()
      togglePlay()
    }
  })
}
