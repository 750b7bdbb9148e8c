const GRACE_MS = 80

/**
 * Plays the exit animation that `data-closing` gives an element. Ends in any case: an animation of a hidden window never
 * reports its end.
 */
export async function playExit(element: HTMLElement | null | undefined) {
  if (!element) return
  element.dataset['closing'] = ''
  const animations = element.getAnimations?.() ?? []
  const lengths = animations.map(({ effect }) => Number(effect?.getComputedTiming().endTime ?? 0))
  const patience = new Promise((late) => setTimeout(late, Math.max(0, ...lengths) + GRACE_MS))
  await Promise.race([Promise.allSettled(animations.map(({ finished }) => finished)), patience])
}
