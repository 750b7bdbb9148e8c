import { computed, ref, watch } from 'vue'
import { dragByContent } from './content-drag.ts'
import { revealFocusedField, useKeyboardFrame } from './keyboard-frame.ts'
import { detentOffset, HALF_SHARE, resolveDrawerRelease, shapeAt, type Detent } from './sheet-geometry.ts'
import { useSheetDrag } from './use-sheet-drag.ts'

interface SheetHeightOptions {
  sheet: () => HTMLElement | undefined
  detents: () => readonly Detent[]
  initialDetent: () => Detent
  /** A CSS length, or empty if only the screen limits the height. */
  maxHeight: () => string
  /** The sheet opens fully when the on-screen keyboard appears, if it has that position. */
  expandsForKeyboard: () => boolean
  dismissable: () => boolean
  dismiss: () => void
  onDetentChange: (detent: Detent) => void
}

/** The height of a bottom sheet: at rest, while it is dragged, and above the on-screen keyboard. */
export function useSheetHeight(options: SheetHeightOptions) {
  const { sheet, detents } = options
  const detent = ref<Detent>(options.initialDetent())
  const geometry = ref({ sheetHeight: 0, viewportHeight: 0 })

  const { frame, ...keyboardFrame } = useKeyboardFrame((next) => {
    if (next && expandsForKeyboard()) setDetent('full')
  })
  const covered = () => frame.value?.covered ?? 0
  const isKeyboardUp = () => frame.value !== undefined
  watch(
    covered,
    async (height) => {
      if (height === 0) return
      await Promise.allSettled(
        sheet()
          ?.getAnimations()
          .map(({ finished }) => finished) ?? [],
      )
      revealFocusedField(sheet())
    },
    { flush: 'post' },
  )
  const expandsForKeyboard = () => options.expandsForKeyboard() && detents().includes('full')
  const usableDetents = (): readonly Detent[] => (isKeyboardUp() && expandsForKeyboard() ? ['full'] : detents())

  /** The largest height of the sheet in this position, as a CSS length. */
  function heightAt(at: Detent) {
    const maxHeight = options.maxHeight()
    const highest = maxHeight ? `min(${maxHeight} + ${covered()}px, 100% - 2.5rem)` : 'calc(100% - 2.5rem)'
    return at === 'full' ? highest : `min(${HALF_SHARE * 100}% + ${covered()}px, ${highest})`
  }

  /** Measures how high the sheet is when fully open, whatever its position. */
  function measure() {
    const element = sheet()
    if (!element) return
    const { transition, maxHeight: current } = element.style
    Object.assign(element.style, { transition: 'none', maxHeight: heightAt('full') })
    const sheetHeight = element.offsetHeight - covered()
    element.style.maxHeight = current
    element.getBoundingClientRect() // draws the sheet at its old height, so that returning to it isn't animated
    element.style.transition = transition
    const viewportHeight = (window.visualViewport?.height ?? window.innerHeight) + covered()
    geometry.value = { sheetHeight, viewportHeight }
  }

  function setDetent(next: Detent) {
    if (next === detent.value) return
    detent.value = next
    options.onDetentChange(next)
  }

  const drag = useSheetDrag({
    restingOffset: () => detentOffset(detent.value, geometry.value),
    detents,
    onRelease({ offset, velocity }) {
      const target = resolveDrawerRelease({
        offset,
        velocity,
        startDetent: detent.value,
        detents: usableDetents(),
        geometry: geometry.value,
        dismissable: options.dismissable(),
      })
      if (target === 'dismiss') options.dismiss()
      else setDetent(target)
    },
  })

  let grabbedBy: number | undefined
  function onGrab(event: PointerEvent) {
    if (drag.isDragging.value || (event.pointerType === 'mouse' && event.button !== 0)) return
    grabbedBy = event.pointerId
    if (event.currentTarget instanceof Element) event.currentTarget.setPointerCapture(event.pointerId)
    measure()
    drag.start({ y: event.clientY, time: event.timeStamp })
  }
  function onGrabMove(event: PointerEvent) {
    if (event.pointerId === grabbedBy) drag.move({ y: event.clientY, time: event.timeStamp })
  }
  function onGrabEnd(event: PointerEvent) {
    if (event.pointerId !== grabbedBy) return
    grabbedBy = undefined
    drag.end()
  }

  const shape = computed(() => {
    if (!drag.isDragging.value) return { transform: 'translateY(0)', maxHeight: heightAt(detent.value) }
    const { height, below } = shapeAt(drag.offset.value, usableDetents(), geometry.value)
    return { transform: `translateY(${below}px)`, maxHeight: `${height + covered()}px` }
  })

  return {
    setDetent,
    isDragging: drag.isDragging,
    isKeyboardUp,
    sheetStyle: computed(() => ({ ...shape.value, ...(isKeyboardUp() && { paddingBottom: `${covered()}px` }) })),
    /** Limits the sheet's container to the part of the screen above the keyboard. */
    frameStyle: computed(() => frame.value && { top: `${frame.value.top}px`, height: `${frame.value.height}px` }),
    /** For the handle that drags the sheet. */
    handleListeners: {
      pointerdown: onGrab,
      pointermove: onGrabMove,
      pointerup: onGrabEnd,
      pointercancel: onGrabEnd,
    },
    /** Lets the sheet be dragged by its content, too. Returns a function that removes this. */
    dragBy: (content: HTMLElement) => dragByContent(content, { drag, isKeyboardUp, onBegin: measure }),
    start() {
      detent.value = options.initialDetent()
      keyboardFrame.start()
    },
    stop() {
      drag.cancel()
      keyboardFrame.stop()
    },
  }
}
