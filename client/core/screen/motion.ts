export const EASE_OUT = 'cubic-bezier(0.16, 1, 0.3, 1)'
export const EASE_IN = 'cubic-bezier(0.4, 0, 1, 1)'
export const ENTER_MS = 240
export const LEAVE_MS = 160

export const STILLNESS = '(prefers-reduced-motion: reduce)'
/** Whether the system asks for reduced motion. Clips don't play by themselves then, either. */
export const wantsStillness = () => window.matchMedia(STILLNESS).matches

export const motionReduced = () => document.documentElement.classList.contains('motion-off') || wantsStillness()

/** Browsers scroll smoothly even if the system asks for reduced motion. */
export const scrollMotion = (): ScrollBehavior => (motionReduced() ? 'instant' : 'smooth')

export const canAnimate = (element: Element) => 'animate' in element && !motionReduced()

const FADE_IN_MS = 180

export function fadeInElement(element: Element) {
  if (canAnimate(element)) element.animate({ opacity: [0, 1] }, { duration: FADE_IN_MS, easing: EASE_OUT })
}
