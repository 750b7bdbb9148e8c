/*
 * Shows a tooltip for an element after a mouse has rested on it, or at once on keyboard focus.
 * Mounting creates a record with the listeners of one element and keeps it in a weak map; an
 * update only replaces the options there, which `show` reads when it builds the bubble. Leaving,
 * pressing, blur, Escape and scrolling lead to `hide`, which also cancels a waiting tooltip.
 */
import type { ObjectDirective } from 'vue'
import { hideBubble, showBubble, type TooltipOptions } from './tooltip-bubble.ts'

const HOVER_DELAY_MS = 400
const BUBBLE_ID = 'kestova-tooltip'

type TooltipValue = string | TooltipOptions | null | undefined

interface Tooltip {
  options: TooltipOptions | undefined
  readonly stop: () => void
}

const tooltips = new WeakMap<Element, Tooltip>()
const read = (value: TooltipValue): TooltipOptions | undefined => {
  const options = typeof value === 'string' ? { text: value } : value
  // Without text there are no options, so `show` does nothing.
  return options?.text ? options : undefined
}

function attach(element: HTMLElement): Tooltip {
  const listeners = new AbortController()
  const { signal } = listeners
  let waiting: number | undefined
  let isShown = false

  function show() {
    const options = tooltip.options
    // The delay may end after the element has left the page.
    if (!options || !element.isConnected) return
    showBubble(BUBBLE_ID, element, options)
    isShown = true
    // An icon button may have the same text as its name, which screen readers read anyway.
    if (element.getAttribute('aria-label') !== options.text) element.setAttribute('aria-describedby', BUBBLE_ID)
    window.addEventListener('keydown', hideOnEscape, true)
    // Scroll events of inner elements don't bubble, so only a capturing listener hears them.
    window.addEventListener('scroll', hide, { capture: true, once: true })
  }
  function hide() {
    window.clearTimeout(waiting)
    // The bubble is shared, so an element that shows nothing must not remove it.
    if (!isShown) return
    isShown = false
    window.removeEventListener('keydown', hideOnEscape, true)
    window.removeEventListener('scroll', hide, true)
    // A description set by somebody else stays.
    if (element.getAttribute('aria-describedby') === BUBBLE_ID) element.removeAttribute('aria-describedby')
    hideBubble()
  }
  const hideOnEscape = ({ key }: KeyboardEvent) => key === 'Escape' && hide()

  function onEnter({ pointerType }: PointerEvent) {
    if (pointerType !== 'mouse') return
    window.clearTimeout(waiting)
    waiting = window.setTimeout(show, HOVER_DELAY_MS)
  }

  element.addEventListener('pointerenter', onEnter, { signal })
  element.addEventListener('pointerleave', hide, { signal })
  element.addEventListener('pointerdown', hide, { signal })
  element.addEventListener('focus', () => element.matches(':focus-visible') && show(), { signal })
  element.addEventListener('blur', hide, { signal })

  const tooltip: Tooltip = {
    options: undefined,
    stop() {
      // The window listeners and the timer don't depend on the signal, so `hide` has to clear
      // them.
      hide()
      listeners.abort()
    },
  }
  return tooltip
}

/** `v-tooltip="text"`: shown on hover and keyboard focus. Don't put information there that is nowhere else. */
export const vTooltip: ObjectDirective<HTMLElement, TooltipValue> = {
  mounted(element, { value }) {
    const tooltip = attach(element)
    tooltip.options = read(value)
    tooltips.set(element, tooltip)
  },
  updated(element, { value }) {
    const tooltip = tooltips.get(element)
    if (tooltip) tooltip.options = read(value)
  },
  beforeUnmount(element) {
    tooltips.get(element)?.stop()
    tooltips.delete(element)
  },
}
