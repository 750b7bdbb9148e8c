import { onScopeDispose } from 'vue'
import { clamp } from '../../../../shared/clamp.ts'
import { canAnimate } from '../../../core/screen/motion.ts'

export type Verdict = 'like' | 'dislike'

/** The direction in which cards are thrown: sideways, where right is yes, or vertically, where up is yes. */
export type Axis = 'x' | 'y'

interface SwipeDragOptions {
  axis: Axis
  isEnabled: () => boolean
  onCommit: (verdict: Verdict) => void
  /** From -1 for a certain no to 1 for a certain yes. */
  onProgress: (progress: number) => void
}

const DEAD_ZONE_PX = 8
/** As a share of the card's size. */
const COMMIT_SHARE = { x: 0.35, y: 0.3 }
const FULL_PROGRESS_SHARE = 0.7
const FLING_PX_PER_MS = 0.5
/** Shorter movements aren't a throw, only an unsteady click. */
const SHORTEST_FLING_PX = 20
/** How many of the last milliseconds count for the speed of a released card. */
const LAST_MOVES_MS = 80
const TILT_PER_PX = { x: 0.06, y: -0.02 }
const SPRING = { duration: 250, easing: 'cubic-bezier(0.34, 1.5, 0.64, 1)' }

interface Grip {
  readonly pointerId: number
  readonly card: HTMLElement
  readonly x: number
  readonly y: number
  readonly at: number
  readonly size: number
  readonly listeners: AbortController
  /** The card's positions at the last movements. */
  trail: { at: number; distance: number }[]
  isDragging: boolean
}

function springBack(card: HTMLElement) {
  const from = card.style.transform
  card.style.transform = ''
  if (canAnimate(card)) card.animate({ transform: [from, 'none'] }, SPRING)
}

/** Lets a pointer drag and throw a card. Movements in the other direction scroll the page. */
export function useSwipeDrag({ axis, isEnabled, onCommit, onProgress }: SwipeDragOptions) {
  let grip: Grip | undefined
  let wasDragged = false
  const yes = axis === 'x' ? 1 : -1

  const along = ({ x, y }: Grip, event: PointerEvent) => (axis === 'x' ? event.clientX - x : event.clientY - y)
  const across = ({ x, y }: Grip, event: PointerEvent) => (axis === 'x' ? event.clientY - y : event.clientX - x)

  function letGo() {
    grip?.listeners.abort()
    grip = undefined
  }

  function follow(held: Grip, event: PointerEvent) {
    const distance = along(held, event)
    const recent = held.trail.filter(({ at }) => event.timeStamp - at <= LAST_MOVES_MS)
    held.trail = [...recent, { at: event.timeStamp, distance }]
    const offset = axis === 'x' ? `${distance}px, 0` : `0, ${distance}px`
    held.card.style.transform = `translate(${offset}) rotate(${distance * TILT_PER_PX[axis]}deg)`
    onProgress(clamp((distance * yes) / (FULL_PROGRESS_SHARE * held.size), -1, 1))
  }

  function move(event: PointerEvent) {
    if (!grip || event.pointerId !== grip.pointerId) return
    if (!grip.isDragging) {
      const [onAxis, offAxis] = [Math.abs(along(grip, event)), Math.abs(across(grip, event))]
      if (Math.max(onAxis, offAxis) < DEAD_ZONE_PX) return
      if (onAxis <= offAxis || !isEnabled()) return letGo()
      grip.isDragging = wasDragged = true
      // Captured only after the first movement. Otherwise, a press on one of the card's buttons wouldn't reach it.
      grip.card.setPointerCapture(grip.pointerId)
      for (const animation of grip.card.getAnimations()) animation.cancel()
    }
    follow(grip, event)
  }

  function isThrown({ at, trail, size }: Grip, distance: number, now: number) {
    if (Math.abs(distance) > COMMIT_SHARE[axis] * size) return true
    const first = trail.find((each) => now - each.at <= LAST_MOVES_MS)
    const direction = Math.sign(distance)
    const average = Math.abs(distance) / Math.max(1, now - at)
    const last = first ? ((distance - first.distance) * direction) / Math.max(1, now - first.at) : 0
    return Math.abs(distance) >= SHORTEST_FLING_PX && Math.max(average, last) > FLING_PX_PER_MS
  }

  function end(event: PointerEvent) {
    if (!grip || event.pointerId !== grip.pointerId) return
    const held = grip
    letGo()
    if (!held.isDragging) return
    const distance = along(held, event)
    onProgress(0)
    // If the system has cancelled the pointer, that isn't an answer.
    const isAnswer = event.type === 'pointerup' && isEnabled() && isThrown(held, distance, event.timeStamp)
    if (isAnswer) onCommit(distance * yes > 0 ? 'like' : 'dislike')
    else springBack(held.card)
  }

  /** Ends the drag, because another card is on top now. */
  function cancel() {
    const held = grip
    letGo()
    if (!held?.isDragging) return
    onProgress(0)
    springBack(held.card)
  }

  onScopeDispose(letGo)

  return {
    cancel,
    /** Call it for every new press, also for those on the card's buttons. After a drag by touch, no click follows. */
    forgetDrag() {
      wasDragged = false
    },
    press(event: PointerEvent, card: HTMLElement) {
      if (event.button !== 0 || grip?.isDragging || !isEnabled()) return
      letGo()
      const listeners = new AbortController()
      const { signal } = listeners
      const size = axis === 'x' ? card.offsetWidth : card.offsetHeight
      const { pointerId, clientX: x, clientY: y, timeStamp: at } = event
      grip = { pointerId, card, x, y, at, size, listeners, trail: [], isDragging: false }
      window.addEventListener('pointermove', move, { signal })
      window.addEventListener('pointerup', end, { signal })
      window.addEventListener('pointercancel', end, { signal })
    },
    /** Ignores the click event at the end of a drag. */
    swallowClick(event: Event) {
      if (wasDragged) event.stopPropagation()
      wasDragged = false
    },
  }
}
