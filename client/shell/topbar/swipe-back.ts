/*
 * Follows one finger from the left edge through touchstart, touchmove and touchend, and goes back
 * if it travelled far and flat enough. The start point is the shared state: while it is undefined,
 * moves and ends are ignored. Off phones no listeners are added, and both returned values keep
 * their initial state.
 */
import { useEventListener } from '@vueuse/core'
import { readonly, ref } from 'vue'
import { useRouter } from 'vue-router'
import { isPhone } from '../../core/build.ts'
import { dismissTop } from '../../core/navigation/back-dismiss.ts'

const EDGE_PX = 30
const DEAD_PX = 10
const FULL_PROGRESS_PX = 60
const COMPLETE_PX = 80
const STEEPEST = 0.6

/** What moves sideways by itself. */
const IGNORED = [
  'input[type="range"]',
  '.p-carousel',
  '.p-galleria',
  '.p-slider',
  '[draggable="true"]',
  '[data-swipe-ignore]',
].join()

/** On phones, a swipe from the left edge goes back. */
export function useSwipeBack() {
  const router = useRouter()
  const swipeProgress = ref(0)
  const isSwiping = ref(false)
  let start: { x: number; y: number } | undefined

  function reset() {
    start = undefined
    isSwiping.value = false
    swipeProgress.value = 0
  }

  const travel = (touch: Touch | undefined) =>
    start && touch ? { across: touch.clientX - start.x, down: Math.abs(touch.clientY - start.y) } : undefined

  function onStart({ touches, target }: TouchEvent) {
    reset()
    const [touch] = touches
    // A second finger also fires touchstart, so the reset above ends a swipe that was under way.
    if (!touch || touches.length > 1 || touch.clientX > EDGE_PX) return
    if (target instanceof Element && target.closest(IGNORED)) return
    start = { x: touch.clientX, y: touch.clientY }
  }

  function onMove({ touches }: TouchEvent) {
    const moved = travel(touches[0])
    // Below 10 px the direction isn't judged yet, since a slight wobble would look steep.
    if (!moved || moved.across < DEAD_PX) return
    // Clearing the start drops the gesture for good: at 50 px across, more than 30 px down ends it
    // until the next touchstart.
    if (moved.down > STEEPEST * moved.across) return reset()
    isSwiping.value = true
    // Full at 60 px, though going back takes 80; 45 px gives 0.75.
    swipeProgress.value = Math.min(moved.across / FULL_PROGRESS_PX, 1)
  }

  function onEnd({ changedTouches }: TouchEvent) {
    // The lifted finger is no longer in touches, only in changedTouches. Measure before reset,
    // which clears the start point.
    const moved = travel(changedTouches[0])
    reset()
    if (!moved || moved.across < COMPLETE_PX || moved.down >= STEEPEST * moved.across) return
    // The router goes back only if dismissTop had nothing to dismiss.
    if (!dismissTop()) router.back()
  }

  if (isPhone()) {
    const options = { passive: true }
    useEventListener(document, 'touchstart', onStart, options)
    useEventListener(document, 'touchmove', onMove, options)
    useEventListener(document, 'touchend', onEnd, options)
    useEventListener(document, 'touchcancel', reset, options)
  }

  return { swipeProgress: readonly(swipeProgress), isSwiping: readonly(isSwiping) }
}
