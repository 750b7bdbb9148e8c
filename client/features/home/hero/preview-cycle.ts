import { onMounted, onScopeDispose, type Ref, ref } from 'vue'
import { motionReduced } from '../../../core/screen/motion.ts'

const PAUSE_MS = 4500
/** The time after which the video is ended if its own end event doesn't come. */
const GRACE_MS = 1500
/** The longest time for a video that doesn't tell its length. */
const LONGEST_MS = 75_000

/** Plays a video again and again, with a pause before each time. It never plays if the player wants reduced motion. */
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
    video.play().catch(() => {}) // its preview picture is shown instead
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
