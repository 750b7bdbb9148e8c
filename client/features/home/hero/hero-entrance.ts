import { onMounted, onScopeDispose, type Ref } from 'vue'
import { canAnimate } from '../../../core/screen/motion.ts'

const EASE = 'cubic-bezier(0.25, 1, 0.5, 1)'
/**
 * Nearly invisible. With an opacity of 0, browsers would count the element as not painted until its animation is over.
 */
const FAINT = 0.01

/** By `data-entrance`: the element's initial distance in pixels, and its start in milliseconds. */
const STEPS = {
  tagline: { from: '0 20px', delay: 0, duration: 600 },
  title: { from: '0 34px', delay: 250, duration: 900 },
  subtitle: { from: '0 26px', delay: 600, duration: 800 },
  call: { from: '0 20px', delay: 900, duration: 700 },
  stage: { from: '60px 0', delay: 700, duration: 1100 },
}

/** Lets the parts of the page's top appear one after another, as soon as the page is visible. */
export function useHeroEntrance(hero: Readonly<Ref<HTMLElement | null>>) {
  let animations: Animation[] = []
  const stopWaiting = new AbortController()

  onMounted(() => {
    const root = hero.value
    if (!root || !canAnimate(root)) return
    animations = Object.entries(STEPS).flatMap(([name, { from, ...timing }]) => {
      const part = root.querySelector(`[data-entrance="${name}"]`)
      const keyframes = { opacity: [FAINT, 1], translate: [from, '0 0'] }
      return part ? [part.animate(keyframes, { ...timing, easing: EASE, fill: 'backwards' })] : []
    })
    if (!document.hidden) return
    for (const animation of animations) animation.pause()
    const play = () => animations.forEach((animation) => animation.play())
    document.addEventListener('visibilitychange', play, { once: true, signal: stopWaiting.signal })
  })
  onScopeDispose(() => {
    stopWaiting.abort()
    for (const animation of animations) animation.cancel()
  })
}
