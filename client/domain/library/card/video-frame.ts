import { useIntersectionObserver, useTimeoutFn } from '@vueuse/core'
import { computed, nextTick, onMounted, onScopeDispose, ref, watch, type Ref } from 'vue'
import type { LibraryClip } from '../../../../shared/records/library.ts'
import { awaitTurn, findFramePicture, framePictureOf, keepFramePicture } from './frame-pictures.ts'

const LOOK_AHEAD = '400px 0px'
/** Cards that are scrolled past faster than this don't load their frame, which would make the scrolling stutter. */
const CALM = { forMs: 150, withinPx: 200 }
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
  playing: () => boolean
  /** Loads without waiting until it comes near the window. */
  atOnce: boolean
}

/** A tenth into the clip there is usually something to see. */
function frameTime(durationSec: number): number {
  if (!durationSec || !Number.isFinite(durationSec)) return 0
  return Math.max(0, Math.min(durationSec / 10, durationSec - END_MARGIN_SEC))
}

/**
 * Loads a clip to the frame that shows it best and keeps that as a picture, so that the video can go until it is to
 * play. Tries again when the frame does not come, and gives up at last.
 */
export function useVideoFrame({ root, video, clip, playing, atOnce }: VideoFrameOptions) {
  const picture = ref(framePictureOf(clip().mediaUrl))
  /** The video is there to show a frame. */
  const isLoading = ref(false)
  const isReady = ref(false)
  const hasGivenUp = ref(false)
  const hasVideo = computed(() => !hasGivenUp.value && (isLoading.value || playing()))
  let isNear = false
  let isOver = false
  let reloads = 0
  let endTurn: (() => void) | undefined

  const watchdog = useTimeoutFn(onError, () => (clip().filePath ? LOCAL_LOAD_MS : REMOTE_LOAD_MS), {
    immediate: false,
  })
  const seekEnd = useTimeoutFn(settle, SEEK_MS, { immediate: false })
  const nextTry = useTimeoutFn(reload, () => RELOAD_STEP_MS * reloads, { immediate: false })

  const calm = useTimeoutFn(
    (scrolledTo: number) => (Math.abs(window.scrollY - scrolledTo) < CALM.withinPx ? start() : startWhenCalm()),
    CALM.forMs,
    { immediate: false },
  )
  const startWhenCalm = () => calm.start(window.scrollY)

  async function start() {
    isNear = true
    const { mediaUrl } = clip()
    const kept = picture.value ?? (await findFramePicture(mediaUrl))
    if (isOver || mediaUrl !== clip().mediaUrl) return
    picture.value = kept
    if (kept) return
    endTurn = awaitTurn(() => {
      isLoading.value = true
      watchdog.start()
    })
  }

  function reload() {
    isReady.value = false
    seekEnd.stop()
    watchdog.start()
    video.value?.load()
  }

  function onError() {
    watchdog.stop()
    endTurn?.()
    if (!isLoading.value) return
    if (reloads < MAX_RELOADS) {
      reloads += 1
      nextTry.start()
      return
    }
    hasGivenUp.value = true
    isReady.value = false
  }

  function showFrame() {
    // Some files have no length in the record, but the video element knows it.
    const time = frameTime(clip().durationSec || (video.value?.duration ?? 0))
    if (time === 0 || !video.value) void settle()
    else video.value.currentTime = time
  }

  async function settle() {
    watchdog.stop()
    seekEnd.stop()
    isReady.value = true
    if (playing()) void video.value?.play().catch(() => {})
    const { mediaUrl } = clip()
    const kept = video.value && !picture.value ? await keepFramePicture(mediaUrl, video.value) : undefined
    endTurn?.()
    if (!kept || mediaUrl !== clip().mediaUrl) return
    picture.value = kept
    isLoading.value = false
  }

  if (atOnce) onMounted(start)
  else {
    const { stop } = useIntersectionObserver(
      root,
      (entries) => {
        if (!entries.some(({ isIntersecting }) => isIntersecting)) return
        stop()
        startWhenCalm()
      },
      { rootMargin: LOOK_AHEAD },
    )
  }
  onScopeDispose(() => {
    isOver = true
    endTurn?.()
  })

  watch(hasVideo, (isThere) => !isThere && (isReady.value = false))
  watch(playing, (isPlaying) => {
    if (!isReady.value || !video.value) return
    if (isPlaying) return void video.value.play().catch(() => {})
    video.value.pause()
    showFrame()
  })
  watch(
    () => clip().mediaUrl,
    async (mediaUrl) => {
      hasGivenUp.value = false
      reloads = 0
      nextTry.stop()
      picture.value = framePictureOf(mediaUrl)
      await nextTick()
      if (isLoading.value) reload()
      else if (isNear) void start()
    },
  )

  return {
    picture,
    hasVideo,
    hasGivenUp,
    isReady,
    onError,
    onMetadata() {
      watchdog.stop()
      seekEnd.start()
      showFrame()
    },
    /** Where there is nothing to seek to, the first picture comes by itself. */
    onData: () => void (isReady.value && settle()),
    onSeeked: settle,
  }
}

/** A video that is only taken off the page keeps its memory and its decoder until somebody cleans up. */
export function letGoOfVideo(video: unknown) {
  if (!(video instanceof HTMLVideoElement)) return
  video.removeAttribute('src')
  video.load()
}
