import { ref, watch, type Ref } from 'vue'

type Listener = (entry: IntersectionObserverEntry) => void

/** One observer for all elements of a long list: hundreds of them would slow its scrolling down. */
function createSharedObserver(options: IntersectionObserverInit) {
  const listeners = new WeakMap<Element, Listener>()
  let observer: IntersectionObserver | undefined

  return (element: Element, listener: Listener) => {
    observer ??= new IntersectionObserver((entries) => {
      for (const entry of entries) listeners.get(entry.target)?.(entry)
    }, options)
    listeners.set(element, listener)
    observer.observe(element)
    return () => {
      listeners.delete(element)
      observer?.unobserve(element)
    }
  }
}

const observeShare = createSharedObserver({ threshold: [0, 0.25, 0.5, 0.75, 1] })
/** As high as the window, above and below it. */
const observeNearness = createSharedObserver({ rootMargin: '100% 0px' })

/** How much of an element shows in the window, in quarters, and whether it soon may. */
export function useVisibility(element: Readonly<Ref<HTMLElement | null>>) {
  const isInView = ref(false)
  const share = ref(0)
  const isNear = ref(false)

  watch(
    element,
    (target, _, onCleanup) => {
      if (!target) return
      const stops = [
        observeShare(target, ({ isIntersecting, intersectionRatio }) => {
          isInView.value = isIntersecting
          share.value = isIntersecting ? intersectionRatio : 0
        }),
        observeNearness(target, ({ isIntersecting }) => (isNear.value = isIntersecting)),
      ]
      onCleanup(() => stops.forEach((stop) => stop()))
    },
    { immediate: true, flush: 'post' },
  )

  return { isInView, share, isNear }
}
