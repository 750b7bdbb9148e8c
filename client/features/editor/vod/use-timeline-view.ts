/*
 * Keeps one span of seconds as the visible part of a timeline and replaces it when the user zooms,
 * pans or focuses a hidden mark, or when the playhead moves. The helpers get the current span and
 * the duration and return the next span, so each change here is a single assignment to the shared
 * view. The wheel and focus handlers first look up the enclosing timeline window, because its box
 * is needed to turn pixels into seconds. While the view is held, neither the playhead nor the
 * wheel moves it.
 */
import { computed, ref, shallowRef, watch, type Ref } from 'vue'
import { pointerSeconds, pointerSecondsFree, type Span } from '../timeline/span.ts'
import {
  centerView,
  clampView,
  followPlayhead,
  fullView,
  isZoomedIn,
  panView,
  revealInView,
  viewAtZoomLevel,
  viewLength,
  zoomLevel,
  zoomView,
} from './timeline-view.ts'

/**
 * Used in an exponent, so equal travel up and down cancels out: 100 px up gives exp(0.25), about
 * 1.28, and 100 px down about 0.78.
 */
const ZOOM_PER_PIXEL = 0.0025
const LINE_PX = 16
const PAGE_PX = 400
const WINDOWS = '[data-timeline-window]'

/**
 * Wheel deltas can be in lines or pages instead of pixels. Three lines become 48 px, and pixel
 * mode falls through to 1.
 */
const wheelUnit = ({ deltaMode }: WheelEvent) =>
  ({ [WheelEvent.DOM_DELTA_LINE]: LINE_PX, [WheelEvent.DOM_DELTA_PAGE]: PAGE_PX })[deltaMode] ?? 1

interface TimelineViewOptions {
  durationSec: () => number
  currentTime: () => number
}

/** The visible part of a recording's timeline. It can be zoomed and moved, and follows the playhead. */
export function useTimelineView({ durationSec, currentTime }: TimelineViewOptions) {
  const view = shallowRef<Span>(fullView(durationSec()))
  /** The player is dragging something on the timeline, so the view must not move. */
  const isHeld = ref(false)

  // A span of the old duration may not fit the new one, so the zoom is given up.
  watch(durationSec, (length) => (view.value = fullView(length)))
  watch(currentTime, (now, before) => {
    if (!isHeld.value) view.value = followPlayhead(view.value, before, now, durationSec())
  })

  // The second around which to zoom without a pointer. For a view from 100 to 200, a playhead at
  // 120 gives 120, and one at 500 gives the middle, 150.
  function anchor(): number {
    const { startSec, endSec } = view.value
    const now = currentTime()
    return now >= startSec && now <= endSec ? now : (startSec + endSec) / 2
  }
  const zoomBy = (factor: number, atSec = anchor()) => (view.value = zoomView(view.value, factor, atSec, durationSec()))

  function onWheel(event: WheelEvent) {
    const lane = event.target instanceof Element ? event.target.closest(WINDOWS) : null
    // The negated comparison also stops at NaN, which a duration can be before it is known.
    if (!lane || !(durationSec() > 0)) return
    if (isHeld.value) return event.preventDefault()
    const unit = wheelUnit(event)
    const length = viewLength(view.value)
    if (event.ctrlKey || event.metaKey || event.altKey) {
      event.preventDefault()
      const atSec = view.value.startSec + pointerSeconds(lane, event.clientX, length)
      zoomBy(Math.exp(-event.deltaY * unit * ZOOM_PER_PIXEL), atSec)
    } else if (isZoomedIn(view.value, durationSec())) {
      event.preventDefault()
      // Sideways travel comes first, and a plain wheel pans with its vertical one. On a lane of
      // 1000 px that shows 600 seconds, 50 px are 30 seconds.
      const travel = (event.deltaX || event.deltaY) * unit
      view.value = panView(view.value, (travel / lane.clientWidth) * length, durationSec())
    }
  }

  /** The keys can focus marks outside of the view, which is then moved there. */
  function onFocus({ target }: FocusEvent) {
    const lane = target instanceof Element ? target.closest(WINDOWS) : null
    if (!lane || !(target instanceof Element)) return
    const [shown, focused] = [lane.getBoundingClientRect(), target.getBoundingClientRect()]
    // A mark that is partly visible counts as shown, so the view doesn't jump.
    if (focused.right > shown.left && focused.left < shown.right) return
    const atSec = view.value.startSec + pointerSecondsFree(lane, focused.left, viewLength(view.value))
    view.value = centerView(view.value, atSec, durationSec())
  }

  const level: Ref<number> = computed({
    get: () => zoomLevel(view.value, durationSec()),
    set: (next) => (view.value = viewAtZoomLevel(view.value, next, anchor(), durationSec())),
  })

  return {
    view,
    level,
    isZoomed: computed(() => isZoomedIn(view.value, durationSec())),
    hold: (isOn: boolean) => (isHeld.value = isOn),
    zoomBy,
    fit: () => (view.value = fullView(durationSec())),
    reveal: (section: Span) => (view.value = revealInView(view.value, section, durationSec())),
    /** Returns false if the view already shows that little or less. */
    closeIn(startSec: number, length: number): boolean {
      const next = clampView({ startSec, endSec: startSec + length }, durationSec())
      if (viewLength(next) >= viewLength(view.value)) return false
      view.value = next
      return true
    },
    onWheel,
    onFocus,
  }
}
