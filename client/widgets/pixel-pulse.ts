import type { Directive } from 'vue'
import { motionReduced } from '../core/screen/motion.ts'

const SHADES = [1, 0.6, 0.25, 0.6] as const
const SHADE_MS = 400

const pulsing = new Set<HTMLElement | SVGElement>()
let timer: ReturnType<typeof setInterval> | undefined
let step = 0

function showNextShade() {
  if (document.hidden) return
  step = motionReduced() ? 0 : (step + 1) % SHADES.length
  for (const element of pulsing) element.style.opacity = String(SHADES[step])
}

function set(element: HTMLElement | SVGElement, isPulsing: boolean) {
  element.style.willChange = isPulsing ? 'opacity' : '' // otherwise the browser redraws everything around it each time
  if (isPulsing) pulsing.add(element)
  else if (pulsing.delete(element)) element.style.opacity = ''
  if (pulsing.size > 0) {
    timer ??= setInterval(showNextShade, SHADE_MS)
    return
  }
  clearInterval(timer)
  timer = undefined
}

/**
 * Makes "live" marks blink in four steps, all at the same time; `v-pixel-pulse="false"` stops it. Not a CSS animation,
 * because the browser would draw that sixty times a second while a game is running.
 */
export const vPixelPulse: Directive<HTMLElement | SVGElement, boolean | undefined> = {
  mounted: (element, { value = true }) => set(element, value),
  updated: (element, { value = true }) => set(element, value),
  beforeUnmount: (element) => set(element, false),
}
