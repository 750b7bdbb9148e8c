/** How far above and below the window elements are drawn before they are visible. */
const REACH = '150% 0px'

interface Listener {
  onNear(): void
  /** Called with the element's last height in pixels. */
  onFar(height: number): void
}

const listeners = new Map<Element, Listener>()
const arrivals = new Set<Element>()
let observer: IntersectionObserver | undefined
let frame = 0

/** Calls one listener in each frame. Most of them draw something, and several at once would make scrolling stutter. */
function tellNext() {
  const [next] = arrivals
  frame = arrivals.size > 1 ? requestAnimationFrame(tellNext) : 0
  if (!next) return
  arrivals.delete(next)
  listeners.get(next)?.onNear()
}

function onReports(entries: readonly IntersectionObserverEntry[]) {
  for (const { target, isIntersecting, boundingClientRect } of entries) {
    if (isIntersecting) arrivals.add(target)
    else {
      arrivals.delete(target)
      listeners.get(target)?.onFar(boundingClientRect.height)
    }
  }
  if (arrivals.size > 0) frame ||= requestAnimationFrame(tellNext)
}

/**
 * Tells when an element comes near the window and when it leaves. Returns a function that ends this. All elements share
 * one observer.
 */
export function watchNearness(element: Element, listener: Listener): () => void {
  observer ??= new IntersectionObserver(onReports, { root: document, rootMargin: REACH })
  listeners.set(element, listener)
  observer.observe(element)
  return () => {
    listeners.delete(element)
    arrivals.delete(element)
    observer?.unobserve(element)
  }
}
