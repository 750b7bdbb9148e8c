import { useTimeoutFn } from '@vueuse/core'
import { computed, onScopeDispose, reactive, readonly, ref, toRef, watch as observe, type Ref } from 'vue'
import { wantsStillness } from '../../core/screen/motion.ts'
import { dropResumeRule, isPlayRefusedError, setResumeRule } from '../../core/desktop/media-suspender.ts'
import { useFeedVideoStore } from './feed-video-store.ts'
import { createWatchTime, type WatchTimeOptions } from './watch-time.ts'

/** The state in which the player left a clip. */
export interface ClipMemory {
  /** The position in seconds. */
  sec: number
  isPausedByHand: boolean
}

export interface ClipPlayerOptions extends Partial<WatchTimeOptions> {
  /** Whether this clip should play by itself now. Without it, the clip only plays when it is told to. */
  active?: () => boolean
  /** Whether the settings allow clips to play by themselves. */
  autoplay?: () => boolean
  /**
   * Reads the clip's record again, and answers its address there. Addresses expire, and a page can stay open for days.
   */
  renew?: () => Promise<string | null | undefined>
  /** The clip has no sound. */
  silent?: () => boolean
  /** Where the clip continues from. Its last position is stored there, too. */
  memory?: ClipMemory
}

export type ClipPlayer = ReturnType<typeof useClipPlayer>

const percentOf = (part: number, whole: number) => (whole > 0 ? Math.min(100, Math.max(0, (part / whole) * 100)) : 0)

const lengthOf = ({ duration }: HTMLVideoElement) => (Number.isFinite(duration) ? duration : 0)

/** A clip that fails again so soon after it was read anew is broken. */
export const BROKEN_AGAIN_MS = 60_000

/** How long a jump waits for the one before it, which takes long on a slow line. */
const JUMP_PATIENCE_MS = 250

/** Frees the memory and the connection that the video uses. */
function unload(element: HTMLVideoElement) {
  element.pause()
  element.removeAttribute('src')
  element.load()
}

/** Controls the clip in a video element, with the sound and speed that all clips share. */
export function useClipPlayer(
  video: Readonly<Ref<HTMLVideoElement | null | undefined>>,
  {
    active,
    autoplay = () => true,
    renew = async () => undefined,
    silent = () => false,
    memory,
    watch,
    reportWatch,
  }: ClipPlayerOptions = {},
) {
  const store = useFeedVideoStore()
  const watchTime = watch && reportWatch && createWatchTime({ watch, reportWatch })
  const isPaused = ref(active !== undefined)
  const currentTime = ref(0)
  const duration = ref(0)
  const bufferedSec = ref(0)
  const left = memory ?? { isPausedByHand: false }

  function applyPreferences() {
    const element = video.value
    if (!element) return
    element.muted = store.isMuted || silent()
    element.volume = store.effectiveVolume
    element.defaultPlaybackRate = element.playbackRate = store.playbackRatePreference
  }

  async function tryToPlay(element: HTMLVideoElement) {
    try {
      await element.play()
    } catch (error) {
      if (element.error) return // `onError` takes care of it
      if (!isPlayRefusedError(error)) throw error
      isPaused.value = element.paused
    }
  }

  let reloading: Promise<void> | undefined
  let reloadedAt = -Infinity

  /** Loads a clip that has failed again, at the same second. */
  async function reload(element: HTMLVideoElement) {
    const address = await renew()
    if (video.value !== element) return
    reloadedAt = performance.now()
    const sec = currentTime.value
    if (address) element.src = address
    else element.load()
    element.currentTime = sec
  }

  const reloadOnce = (element: HTMLVideoElement) =>
    (reloading ??= reload(element).finally(() => (reloading = undefined)))

  async function start(element: HTMLVideoElement) {
    if (element.error) await reloadOnce(element)
    if (video.value === element) await tryToPlay(element)
  }

  /** Tries once more. If the clip was playing, it goes on, unless the player has paused or left it meanwhile. */
  async function onError(element: HTMLVideoElement) {
    const wasPlaying = !isPaused.value // the browser may have paused the element already, and tells so only later
    if (performance.now() - reloadedAt < BROKEN_AGAIN_MS) return element.pause()
    await reloadOnce(element)
    const isWanted = wasPlaying && !left.isPausedByHand && active?.() !== false
    if (isWanted && video.value === element) await tryToPlay(element)
  }

  async function play() {
    applyPreferences()
    left.isPausedByHand = false
    if (video.value) await start(video.value)
  }

  /** Starts a clip that has just been opened, unless the system asks for reduced motion. */
  async function playOpened() {
    if (wantsStillness()) isPaused.value = true
    else await play()
  }

  async function togglePlay() {
    const element = video.value
    if (element?.paused) await play()
    else if (element) {
      left.isPausedByHand = true
      element.pause()
    }
  }

  /** Where to jump next. The browser can get stuck if many jumps interrupt each other, so only the last one counts. */
  let nextSec: number | undefined

  function jump() {
    jumpAnyway.stop()
    if (video.value && nextSec !== undefined) video.value.currentTime = nextSec
    nextSec = undefined
  }
  const jumpAnyway = useTimeoutFn(jump, JUMP_PATIENCE_MS, { immediate: false })

  function seekTo(seconds: number) {
    if (!video.value || duration.value === 0) return
    nextSec = currentTime.value = Math.min(duration.value, Math.max(0, seconds))
    if (!video.value.seeking) jump()
    else if (!jumpAnyway.isPending.value) jumpAnyway.start()
  }

  function listenTo(element: HTMLVideoElement) {
    const leaving = new AbortController()
    const on = (event: keyof HTMLMediaElementEventMap, listener: () => void) =>
      element.addEventListener(event, listener, { signal: leaving.signal })
    const readLength = () => (duration.value = lengthOf(element))

    on('play', () => (isPaused.value = false))
    on('pause', () => {
      isPaused.value = true
      watchTime?.flush()
    })
    on('timeupdate', () => {
      if (nextSec === undefined) currentTime.value = element.currentTime
      watchTime?.note(element)
    })
    on('seeked', jump)
    on('error', () => onError(element))
    on('durationchange', readLength)
    on('loadedmetadata', readLength)
    on('progress', () => {
      const { buffered } = element
      bufferedSec.value = buffered.length > 0 ? buffered.end(buffered.length - 1) : 0
    })
    return () => leaving.abort()
  }

  let letGo: (() => void) | undefined
  function bind(element: HTMLVideoElement | null | undefined) {
    letGo?.()
    letGo = reloading = nextSec = undefined
    reloadedAt = -Infinity
    if (element && memory) element.currentTime = memory.sec // set before the video has loaded, so that it starts there
    currentTime.value = element?.currentTime ?? 0
    duration.value = element ? lengthOf(element) : 0
    bufferedSec.value = 0
    if (!element) return

    element.defaultPlaybackRate = element.playbackRate = store.playbackRatePreference
    const unlisten = listenTo(element)
    if (active) setResumeRule(element, active)
    letGo = () => {
      unlisten()
      dropResumeRule(element)
      watchTime?.flush()
      if (memory) memory.sec = element.currentTime
      unload(element)
    }
  }

  // `post`, because the video element only exists after the screen has been drawn.
  observe(video, bind, { immediate: true, flush: 'post' })
  onScopeDispose(() => letGo?.())
  observe(() => [store.isMuted, store.effectiveVolume, store.playbackRatePreference], applyPreferences)

  async function followActive(isActive: boolean) {
    const element = video.value
    if (!element) return
    applyPreferences()
    if (!isActive) element.pause()
    else if (element.paused && !left.isPausedByHand && autoplay()) await start(element)
  }
  if (active) observe([active, video], ([isActive]) => followActive(isActive), { immediate: true, flush: 'post' })

  return reactive({
    isPaused: readonly(isPaused),
    isSilent: toRef(silent),
    isMuted: toRef(() => store.isMuted || silent()),
    volume: toRef(() => store.effectiveVolume),
    playbackRate: toRef(() => store.playbackRatePreference),
    currentTime: readonly(currentTime),
    duration: readonly(duration),
    playedPct: computed(() => percentOf(currentTime.value, duration.value)),
    bufferedPct: computed(() => percentOf(bufferedSec.value, duration.value)),

    play,
    playOpened,
    togglePlay,
    toggleMute: () => store.setMuted(!store.isMuted),
    setVolume: store.setVolume,
    setPlaybackRate: store.setPlaybackRate,
    seekTo,
    seekToFraction: (fraction: number) => seekTo(fraction * duration.value),
  })
}
