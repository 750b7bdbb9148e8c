/*
 * Turns the measured keyboard frame into styles for an overlay, and scrolls the focused field into
 * view when the covered height changes. Measuring starts on mount, and only where the main pointer
 * isn't a fine one; elsewhere the style stays empty.
 */
import { computed, onMounted, onScopeDispose, toValue, watch, type CSSProperties, type MaybeRefOrGetter } from 'vue'
import { revealFocusedField, useKeyboardFrame } from './keyboard-frame.ts'
import { useTouchScrollGuard } from './touch-scroll.ts'

/** Keeps a full-screen overlay within the part of the screen above the on-screen keyboard. */
export function useOverlayOffsets(layer: MaybeRefOrGetter<HTMLElement | null | undefined>) {
  const { frame, start } = useKeyboardFrame()
  let removeGuard: (() => void) | undefined

  const layerStyle = computed<CSSProperties>((previous) => {
    if (!frame.value) return {}
    const { top, height, covered } = frame.value
    const next = {
      top: `${top}px`,
      height: `${height}px`,
      paddingBottom: `${covered}px`,
      '--overlay-visible-height': `${height - covered}px`,
      '--overlay-bottom-gap': '12px',
    }
    // Returning the previous object keeps dependents from updating when a viewport event changed
    // nothing.
    return previous && isSameStyle(previous, next) ? previous : next
  })

  onMounted(() => {
    if (window.matchMedia('(pointer: fine)').matches) return
    start()
    const element = toValue(layer)
    if (element) removeGuard = useTouchScrollGuard(element, () => frame.value !== undefined)
  })
  onScopeDispose(() => removeGuard?.())

  // Runs after the DOM update, so that the field is measured against the layer's new size.
  watch(
    () => frame.value?.covered,
    (covered) => covered && revealFocusedField(toValue(layer)),
    { flush: 'post' },
  )

  return { layerStyle }
}

/**
 * The visible height follows from the height and the padding, so these three values suffice.
 */
const isSameStyle = (one: CSSProperties, other: CSSProperties) =>
  one.top === other.top && one.height === other.height && one.paddingBottom === other.paddingBottom
