import { onMounted, onScopeDispose, type Ref, ref } from 'vue'
import { motionReduced } from '../../../core/screen/motion.ts'

const PAUSE_MS = 4500
/** After the film's own end has been missed. */
const GRACE_MS = 1500
/** For a film that doesn't say how long it is. */
const LONGEST_MS = 75_000

/** Shows a film again and again, with a pause before each time. It never shows to those who want no motion. */
export function usePreviewCycle(film: Readonly<Ref<HTMLVideoElement | null>>) {
  const isShown = ref(false)
  let timer: ReturnType<typeof setTimeout> | undefined

  function after(ms: number, step: () => void) {
    clearTimeout(timer)
    timer = setTimeout(step, ms)
  }

  function show() {
    const video = film.value
    if (!video) return
    isShown.value = true
    video.muted = true
    video.currentTime = 0
    video.play().catch(() => {}) // the picture before the film shows instead
    const lengthMs = video.duration * 1000
    after(lengthMs > 0 && Number.isFinite(lengthMs) ? lengthMs + GRACE_MS : LONGEST_MS, hide)
  }

  function hide() {
    isShown.value = false
    film.value?.pause()
    after(PAUSE_MS, show)
  }

  if (!motionReduced()) onMounted(() => after(PAUSE_MS, show))
  onScopeDispose(() => clearTimeout(timer))
  return { isShown, hide }
}
