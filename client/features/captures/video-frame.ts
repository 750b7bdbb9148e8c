/*
 * Drives a video element towards a still frame and exposes its progress as refs. Metadata leads to
 * a seek, and the end of the seek makes the frame ready. One timer limits the wait for metadata,
 * one the wait for the seek, and one delays a reload. onError is handed to the caller and also
 * ends the first timer, so reported errors and timeouts use up the same count of reloads.
 */
import { useIntersectionObserver, useTimeoutFn } from '@vueuse/core'
import { nextTick, onMounted, ref, watch, type Ref } from 'vue'
import type { LibraryClip } from '../../../shared/records/library.ts'

const LOOK_AHEAD = '400px 0px'
const SEEK_MS = 2000
const LOCAL_LOAD_MS = 5000
const REMOTE_LOAD_MS = 15_000
const MAX_RELOADS = 3
const RELOAD_STEP_MS = 500
const END_MARGIN_SEC = 0.1

interface VideoFrameOptions {
  root: Readonly<Ref<HTMLElement | null>>
  video: Readonly<Ref<HTMLVideoElement | null>>
  clip: () => LibraryClip
  /** Loads without waiting until it comes near the window. */
  atOnce: boolean
}

/** A tenth into the clip there is usually something to see. */
function frameTime({ durationSec }: LibraryClip): number {
  if (!durationSec || !Number.isFinite(durationSec)) return 0
  // A 30 s clip gives 3 s. For a clip of 0.05 s the margin makes the result negative, so it is
  // raised to 0.
  return Math.max(0, Math.min(durationSec / 10, durationSec - END_MARGIN_SEC))
}

/** Loads a clip to the frame that shows it best; tries again when that does not come, and gives up at last. */
export function useVideoFrame({ root, video, clip, atOnce }: VideoFrameOptions) {
  const isLoading = ref(false)
  const isReady = ref(false)
  const hasGivenUp = ref(false)
  let reloads = 0

  const watchdog = useTimeoutFn(onError, () => (clip().filePath ? LOCAL_LOAD_MS : REMOTE_LOAD_MS), {
    immediate: false,
  })
  // A seek that does not report its end in time counts as done, so the video is not kept hidden
  // for good.
  const seekEnd = useTimeoutFn(() => (isReady.value = true), SEEK_MS, { immediate: false })
  const nextTry = useTimeoutFn(reload, () => RELOAD_STEP_MS * reloads, { immediate: false })

  function start() {
    isLoading.value = true
    watchdog.start()
  }

  function reload() {
    isReady.value = false
    seekEnd.stop()
    watchdog.start()
    video.value?.load()
  }

  function onError() {
    watchdog.stop()
    if (reloads < MAX_RELOADS) {
      // Counted before the timer starts, because the delay is computed from it: 500, 1000, then
      // 1500 ms. The next failure gives up.
      reloads += 1
      nextTry.start()
      return
    }
    hasGivenUp.value = true
    isReady.value = false
  }

  function showFrame() {
    const time = frameTime(clip())
    // Without a seek no seeked event will follow, so the frame must be declared ready here.
    if (time === 0 || !video.value) isReady.value = true
    else video.value.currentTime = time
  }

  if (atOnce) onMounted(start)
  else {
    const { stop } = useIntersectionObserver(
      root,
      (entries) => {
        if (!entries.some(({ isIntersecting }) => isIntersecting)) return
        stop()
        start()
      },
      { rootMargin: LOOK_AHEAD },
    )
  }

  watch(
    () => clip().mediaUrl,
    async () => {
      hasGivenUp.value = false
      reloads = 0
      nextTry.stop()
      // Lets Vue render the new address first; otherwise load() would run on the old one. A clip
      // that has not begun loading is left to start().
      await nextTick()
      if (isLoading.value) reload()
    },
  )

  return {
    isLoading,
    isReady,
    hasGivenUp,
    onError,
    onMetadata() {
      watchdog.stop()
      showFrame()
      // showFrame may already have set isReady, and then there is no seek to wait for.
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
