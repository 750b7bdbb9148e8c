/**
 * Holds shared easings and durations for motion; the checks read the page's class and the system's
 * setting on every call, so a change counts at once.
 */
export const EASE_OUT = 'cubic-bezier(0.16, 1, 0.3, 1)'
export const EASE_IN = 'cubic-bezier(0.4, 0, 1, 1)'
export const ENTER_MS = 240
export const LEAVE_MS = 160

export const motionReduced = () =>
  document.documentElement.classList.contains('motion-off') ||
  window.matchMedia('(prefers-reduced-motion: reduce)').matches

export const canAnimate = (element: Element) => 'animate' in element && !motionReduced()
