import { useEventListener, useIntersectionObserver } from '@vueuse/core'
import { onScopeDispose, ref, shallowRef } from 'vue'

interface SentinelOptions {
  /**
   * Also checks on every scroll, where the browser's observer doesn't work. Marks up to this far below the window count
   * as reached.
   */
  scrollFallbackPx?: number
}

/** Tells when a mark on the page comes within reach of the window, and when it leaves. */
export function useIntersectionSentinel(
  rootMargin: string,
  onChange: (isInReach: boolean) => void,
  { scrollFallbackPx }: SentinelOptions = {},
) {
  const target = shallowRef<HTMLElement | null>(null)
  const isWatching = ref(false)
  let frame = 0

  useIntersectionObserver(
    () => (isWatching.value ? target.value : null),
    (entries) => {
      const latest = entries.at(-1)
      if (latest) onChange(latest.isIntersecting)
    },
    { rootMargin },
  )

  function check() {
    frame = 0
    if (!isWatching.value || !target.value) return
    onChange(target.value.getBoundingClientRect().top <= window.innerHeight + (scrollFallbackPx ?? 0))
  }
  if (scrollFallbackPx !== undefined) {
    const checkSoon = () => {
      if (isWatching.value) frame ||= requestAnimationFrame(check)
    }
    useEventListener(window, ['scroll', 'resize'], checkSoon, { capture: true, passive: true })
    onScopeDispose(() => cancelAnimationFrame(frame))
  }

  return {
    target,
    start() {
      isWatching.value = true
    },
    stop() {
      isWatching.value = false
    },
  }
}
