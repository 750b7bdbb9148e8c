import { onScopeDispose, type Ref } from 'vue'

const GRACE_MS = 80

/**
 * Waits for the closing animation that `data-closing` starts. Also ends without it, because hidden windows never report
 * the end of an animation.
 */
async function playExit(element: HTMLElement | null | undefined) {
  if (!element) return
  element.dataset['closing'] = ''
  const animations = element.getAnimations?.() ?? []
  if (animations.length === 0) {
    delete element.dataset['closing']
    return
  }
  const lengths = animations.map(({ effect }) => Number(effect?.getComputedTiming().endTime ?? 0))
  const patience = new Promise((late) => setTimeout(late, Math.max(0, ...lengths) + GRACE_MS))
  await Promise.race([Promise.allSettled(animations.map(({ finished }) => finished)), patience])
}

/** Closes an overlay: plays its closing animation once, then removes it, unless its owner has removed it before. */
export function useOverlayExit(overlay: Readonly<Ref<HTMLElement | null | undefined>>, remove: () => void) {
  let isClosing = false
  let isGone = false
  onScopeDispose(() => (isGone = true))

  return async () => {
    if (isClosing) return
    isClosing = true
    await playExit(overlay.value)
    isClosing = false
    if (!isGone) remove()
  }
}
