import { useIntersectionObserver } from '@vueuse/core'
import { onMounted, type Ref } from 'vue'
import { canAnimate } from '../../core/screen/motion.ts'

const [RISE_PX, LENGTH_MS, STEP_MS] = [28, 700, 80]
const EASE = 'cubic-bezier(0.33, 1, 0.68, 1)'
/**
 * A section appears when its upper edge comes this far into the window; what was scrolled past has done so already. What
 * is in the window from the start doesn't wait for that.
 */
const TRIGGER = '100000% 0px -20% 0px'

/** Lets everything in a section that is marked `data-reveal` rise into place, once, when the section scrolls into view. */
export function useScrollReveal(section: Readonly<Ref<HTMLElement | null>>) {
  let waiting: Animation[] = []
  function appear() {
    for (const animation of waiting) animation.play()
    waiting = []
  }

  onMounted(() => {
    const root = section.value
    if (!root || !canAnimate(root)) return
    waiting = [...root.querySelectorAll('[data-reveal]')].map((item, place) => {
      const animation = item.animate(
        { opacity: [0, 1], translate: [`0 ${RISE_PX}px`, '0 0'] },
        { duration: LENGTH_MS, delay: place * STEP_MS, easing: EASE, fill: 'backwards' },
      )
      animation.pause()
      return animation
    })
    if (root.getBoundingClientRect().top < window.innerHeight) appear()
  })

  const { stop } = useIntersectionObserver(
    section,
    ([entry]) => {
      if (!entry?.isIntersecting) return
      appear()
      stop()
    },
    { rootMargin: TRIGGER },
  )
}
