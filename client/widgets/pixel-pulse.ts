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
  element.style.willChange = isPulsing ? 'opacity' : '' // else all that lies around it is painted anew each time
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
 * What is live blinks in four shades, all in step; `v-pixel-pulse="false"` rests. As a style's animation the browser
 * would draw it sixty times a second, beside the game.
 */
export const vPixelPulse: Directive<HTMLElement | SVGElement, boolean | undefined> = {
  mounted: (element, { value = true }) => set(element, value),
  updated: (element, { value = true }) => set(element, value),
  beforeUnmount: (element) => set(element, false),
}
