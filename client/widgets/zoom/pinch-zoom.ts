import { useEventListener } from '@vueuse/core'
import { computed, shallowRef, type Ref } from 'vue'
import { clamp } from '../../../shared/clamp.ts'

const MAX_SCALE = 4
/** A finger that moves less than this has tapped. */
const PAN_THRESHOLD_PX = 8

interface Point {
  readonly x: number
  readonly y: number
}

interface Size {
  readonly width: number
  readonly height: number
}

const pointOf = ({ clientX: x, clientY: y }: MouseEvent): Point => ({ x, y })
const distanceOf = (one: Point, other: Point) => Math.hypot(one.x - other.x, one.y - other.y)

/** Along one axis: a picture that is larger than its frame leaves no gap at an edge, and a smaller one is centred. */
function keepInSight(offset: number, frame: number, picture: number, scale: number) {
  const margin = ((frame - picture) / 2) * scale
  const spare = frame - picture * scale
  return spare >= 0 ? spare / 2 - margin : clamp(offset, spare - margin, 0 - margin)
}

/**
 * Two fingers zoom a picture that lies in the middle of the frame, one finger moves it. Without `pictureSize`, it fills
 * the frame.
 */
export function usePinchZoom(
  frame: Readonly<Ref<HTMLElement | null>>,
  pictureSize: () => Size | undefined = () => undefined,
) {
  const view = shallowRef({ scale: 1, x: 0, y: 0 })
  const pointers = new Map<number, Point>()
  let pinch: { distance: number; scale: number } | undefined
  let last: Point = { x: 0, y: 0 }
  let pannedPx = 0
  let wasGesture = false

  const frameBox = () => frame.value?.getBoundingClientRect() ?? { left: 0, top: 0, width: 0, height: 0 }
  function inFrame({ x, y }: Point): Point {
    const { left, top } = frameBox()
    return { x: x - left, y: y - top }
  }

  function show(scale: number, x: number, y: number) {
    const { width, height } = frameBox()
    const picture = pictureSize() ?? { width, height }
    view.value = {
      scale,
      x: keepInSight(x, width, picture.width, scale),
      y: keepInSight(y, height, picture.height, scale),
    }
  }
  const keepInFrame = () => show(view.value.scale, view.value.x, view.value.y)
  useEventListener(window, ['resize', 'orientationchange'], keepInFrame)

  function zoom([one, other]: readonly [Point, Point]) {
    const distance = distanceOf(one, other)
    if (!pinch?.distance) {
      pinch = { distance, scale: view.value.scale }
      return
    }
    const { scale, x, y } = view.value
    const next = clamp((pinch.scale * distance) / pinch.distance, 1, MAX_SCALE)
    // What lies under the fingers stays there.
    const anchor = inFrame({ x: (one.x + other.x) / 2, y: (one.y + other.y) / 2 })
    const growth = next / scale
    show(next, anchor.x - (anchor.x - x) * growth, anchor.y - (anchor.y - y) * growth)
    wasGesture = true
  }

  function pan(to: Point) {
    const { scale, x, y } = view.value
    if (scale > 1) {
      show(scale, x + to.x - last.x, y + to.y - last.y)
      pannedPx += distanceOf(to, last)
      if (pannedPx > PAN_THRESHOLD_PX) wasGesture = true
    }
    last = to
  }

  function follow() {
    const [one, other] = pointers.values()
    if (one && other) zoom([one, other])
    else if (one) pan(inFrame(one))
  }

  function onDown(event: PointerEvent) {
    if (pointers.size === 0) {
      wasGesture = false
      pannedPx = 0
    }
    pointers.set(event.pointerId, pointOf(event))
    last = inFrame(pointOf(event))
    if (pointers.size === 2) follow()
    try {
      frame.value?.setPointerCapture(event.pointerId)
    } catch {
      // The pointer has gone already.
    }
  }

  function onMove(event: PointerEvent) {
    if (!pointers.has(event.pointerId)) return
    pointers.set(event.pointerId, pointOf(event))
    follow()
  }

  function onUp({ pointerId }: PointerEvent) {
    pointers.delete(pointerId)
    pinch = undefined // of three fingers, the two that stay are another pinch
    const [rest] = pointers.values()
    if (rest) last = inFrame(rest)
  }

  function isOnPicture(event: MouseEvent) {
    const { width, height } = frameBox()
    const picture = pictureSize() ?? { width, height }
    const { scale, x, y } = view.value
    const point = inFrame(pointOf(event))
    return (
      Math.abs((point.x - x) / scale - width / 2) <= picture.width / 2 &&
      Math.abs((point.y - y) / scale - height / 2) <= picture.height / 2
    )
  }

  return {
    view,
    isOnPicture,
    transform: computed(() => `translate(${view.value.x}px, ${view.value.y}px) scale(${view.value.scale})`),
    /** The click that ends a pinch or a pan is no tap. */
    wasGesture: () => wasGesture,
    listeners: { pointerdown: onDown, pointermove: onMove, pointerup: onUp, pointercancel: onUp },
  }
}
