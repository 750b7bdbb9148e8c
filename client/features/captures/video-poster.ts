import { useIntersectionObserver, useTimeoutFn } from '@vueuse/core'
import { computed, nextTick, ref, watch, type Ref } from 'vue'

const LOOK_AHEAD = '400px 0px'
const SEEK_MS = 2000
const LOCAL_LOAD_MS = 5000
const REMOTE_LOAD_MS = 15_000
const MAX_RELOADS = 3
const RELOAD_STEP_MS = 500
const END_MARGIN_SEC = 0.1

interface VideoPosterOptions {
  root: Readonly<Ref<HTMLElement | null>>
  video: Readonly<Ref<HTMLVideoElement | null>>
  /** There is no picture, so the video's own frame has to do. */
  isWanted: () => boolean
  mediaUrl: () => string
  isLocal: () => boolean
  durationSec: () => number | undefined
}

/** A tenth into the clip there is usually something to see. */
function frameTime(durationSec: number | undefined): number {
  if (!durationSec || !Number.isFinite(durationSec)) return 0
  return Math.max(0, Math.min(durationSec / 10, durationSec - END_MARGIN_SEC))
}

/**
 * A frame of the clip in place of a missing picture. It loads only once it comes near the window, is tried again when it
 * does not come, and gives up at last.
 */
export function useVideoPoster({ root, video, isWanted, mediaUrl, isLocal, durationSec }: VideoPosterOptions) {
  const isActivated = ref(false)
  const isReady = ref(false)
  const hasGivenUp = ref(false)
  let reloads = 0

  const isShown = computed(() => isWanted() && !hasGivenUp.value)
  const watchdog = useTimeoutFn(onError, () => (isLocal() ? LOCAL_LOAD_MS : REMOTE_LOAD_MS), { immediate: false })
  const seekEnd = useTimeoutFn(() => (isReady.value = true), SEEK_MS, { immediate: false })
  const nextTry = useTimeoutFn(reload, () => RELOAD_STEP_MS * reloads, { immediate: false })

  function awaitFrame() {
    if (isShown.value && !isReady.value) watchdog.start()
  }

  function activate() {
    if (isActivated.value) return
    isActivated.value = true
    void nextTick(awaitFrame)
  }

  function reload() {
    isReady.value = false
    seekEnd.stop()
    awaitFrame()
    video.value?.load()
  }

  function onError() {
    watchdog.stop()
    if (reloads >= MAX_RELOADS) {
      hasGivenUp.value = true
      return
    }
    reloads += 1
    nextTry.start()
  }

  function showFrame() {
    const time = frameTime(durationSec())
    if (time === 0 || !video.value) isReady.value = true
    else video.value.currentTime = time
  }

  const { stop: stopWatching } = useIntersectionObserver(
    root,
    (entries) => {
      if (!isShown.value || !entries.some(({ isIntersecting }) => isIntersecting)) return
      activate()
      stopWatching()
    },
    { rootMargin: LOOK_AHEAD },
  )

  watch(mediaUrl, () => {
    hasGivenUp.value = false
    reloads = 0
    nextTry.stop()
    void nextTick(reload)
  })

  return {
    isShown,
    isActivated,
    isReady,
    activate,
    onError,
    onMetadata() {
      watchdog.stop()
      showFrame()
      if (!isReady.value) seekEnd.start()
    },
    onSeeked() {
      isReady.value = true
      watchdog.stop()
      seekEnd.stop()
    },
    play: () => void video.value?.play().catch(() => {}),
    rest() {
      video.value?.pause()
      showFrame()
    },
  }
}
