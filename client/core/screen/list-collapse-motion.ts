import { canAnimate, EASE_IN, EASE_OUT, ENTER_MS, LEAVE_MS } from './motion.ts'

const NOTHING = { height: '0px', paddingBlock: '0px', marginBlock: '0px', opacity: 0 }

/** How many items were added at the same moment. A whole page of them isn't animated. */
let entering = 0

async function play(element: HTMLElement, frames: readonly Keyframe[], options: KeyframeAnimationOptions) {
  element.style.overflow = 'clip'
  await element.animate([...frames], options).finished.catch(() => {})
  element.style.overflow = ''
}

const shapeOf = (element: Element): Keyframe => {
  const { height, paddingBlock, marginBlock, opacity } = getComputedStyle(element)
  return { height, paddingBlock, marginBlock, opacity }
}

/** Lets items of a list make room for themselves and give it back: `<TransitionGroup v-bind="listCollapseMotion">`. */
export const listCollapseMotion = {
  css: false,
  async onEnter(element: Element, done: () => void) {
    entering++
    await Promise.resolve()
    const isAlone = entering === 1
    queueMicrotask(() => (entering = 0))
    if (isAlone && element instanceof HTMLElement && canAnimate(element)) {
      await play(element, [NOTHING, shapeOf(element)], { duration: ENTER_MS, easing: EASE_OUT })
    }
    done()
  },
  async onLeave(element: Element, done: () => void) {
    if (element instanceof HTMLElement && canAnimate(element)) {
      await play(element, [shapeOf(element), NOTHING], { duration: LEAVE_MS, easing: EASE_IN })
    }
    done()
  },
}
