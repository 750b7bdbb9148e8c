import { useRafFn } from '@vueuse/core'
import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { clampToBounds, type Span } from '../timeline/span.ts'
import { fileIndexAt, type PlayedFile } from './played-files.ts'

/** How close to the end of the kept span play turns back. */
const LOOP_TOLERANCE_SEC = 0.03
const SAME_LENGTH_SEC = 0.1

/** Where play stood when a file was let go. The page may close the viewer for an edit and open it again after. */
let lastPlace: (Place & { clipId: string; isPaused: boolean }) | undefined

interface Place {
  atSec: number
  durationSec: number
  /** How much a trim was about to take from the beginning. */
  cutSec: number
}

/** Where to continue in the new file. If it is as long as before, nothing was cut off. */
const placeIn = (durationSec: number, place: Place) =>
  Math.abs(durationSec - place.durationSec) < SAME_LENGTH_SEC ? place.atSec : place.atSec - place.cutSec

export interface EditorPlayerOptions {
  clipId: () => string
  /** In order; none while no clip shows. */
  files: () => readonly PlayedFile[]
  /** For a file that is still being recorded, and does not tell its length itself. */
  knownSec?: () => number | undefined
  /** The file itself has no sound. */
  isSilent: () => boolean
  /** Play stays within this span; nothing plays all of it. */
  loop: () => Span | undefined
  onMetadata: (durationSec: number) => void
}

export type EditorPlayer = ReturnType<typeof useEditorPlayer>

/** The frame that shows, as a picture; nothing for videos of other origins. */
function pictureOf(element: HTMLVideoElement): string | undefined {
  const canvas = document.createElement('canvas')
  canvas.width = element.videoWidth
  canvas.height = element.videoHeight
  try {
    canvas.getContext('2d')?.drawImage(element, 0, 0)
    return canvas.toDataURL('image/jpeg')
  } catch {
    return undefined
  }
}

/** The video of the viewer and everything that shows on its controls. */
export function useEditorPlayer({ clipId, files, knownSec, isSilent, loop, onMetadata }: EditorPlayerOptions) {
  const video = shallowRef<HTMLVideoElement | null>(null)
  const time = ref(0)
  const duration = ref(0)
  const bufferedSec = ref(0)
  const paused = ref(true)
  const muted = ref(false)
  const volume = ref(1)
  /**
   * Keeps the picture still, even if the clip is playing: while the player drags the playhead or an end of the trim, or
   * while a question is open.
   */
  const scrubbing = ref(false)
  const failed = ref(false)
  const hasMetadata = ref(false)
  const released = ref(false)
  /** Stands in for the video while its file is closed. */
  const still = shallowRef<string>()
  const isReady = computed(() => hasMetadata.value && duration.value > 0)
  /** Width by height; 0 until it is known. */
  const shape = ref(0)

  const fileIndex = ref(0)
  const file = computed(() => files()[fileIndex.value])
  const fromSec = () => file.value?.fromSec ?? 0
  const fileSrc = computed(() => file.value?.src)
  const src = computed(() => (released.value ? undefined : fileSrc.value))
  // Of a recording's files, one may be gone, or not be finished yet.
  watch(fileSrc, () => (failed.value = false), { flush: 'sync' })

  /** Not while another file of the same recording is still to be loaded. */
  const hasOpened = (element: HTMLVideoElement) => element.readyState > 0 && element.getAttribute('src') === src.value

  /** Asked for while another seek ran; only the last one counts. */
  let nextSec: number | undefined

  function seek(sec: number) {
    const element = video.value
    if (!(duration.value > 0)) return
    time.value = clampToBounds(sec, { min: 0, max: duration.value })
    const index = fileIndexAt(files(), time.value)
    if (index !== fileIndex.value) {
      if (element && hasOpened(element)) still.value = pictureOf(element)
      fileIndex.value = index
    }
    if (!element || !hasOpened(element)) keepPlace()
    else if (element.seeking) nextSec = time.value
    else element.currentTime = time.value - fromSec()
  }

  function onSeeked() {
    if (nextSec !== undefined && video.value) video.value.currentTime = nextSec - fromSec()
    nextSec = undefined
  }

  watch(
    scrubbing,
    (isHeld) => {
      if (video.value) video.value.playbackRate = isHeld ? 0 : 1
    },
    { flush: 'sync' },
  )

  const isPastLoop = ({ endSec }: Span) => time.value >= endSec - LOOP_TOLERANCE_SEC

  function onTime() {
    const element = video.value
    // Between two seeks the element still tells the time of the first.
    if (!element || released.value || scrubbing.value || element.seeking || nextSec !== undefined) return
    if (!hasOpened(element)) return
    time.value = Math.min(fromSec() + element.currentTime, file.value?.untilSec ?? Infinity)
    const span = loop()
    if (span && !element.paused && isPastLoop(span)) seek(span.startSec)
  }
  // The element tells its time only four times a second: too seldom for a smooth playhead and an exact loop.
  const frames = useRafFn(onTime, { immediate: false })

  const play = () => video.value?.play()?.catch(() => {}) // refused, or paused again at once

  function toggle() {
    const element = video.value
    if (!element) return
    if (!element.paused) return element.pause()
    const span = loop()
    if (span && (time.value < span.startSec || isPastLoop(span))) seek(span.startSec)
    void play()
  }

  function onPlay() {
    paused.value = false
    frames.resume()
  }
  function onPause() {
    paused.value = true
    frames.pause()
    onTime()
  }
  function onEnded() {
    const next = files()[fileIndex.value + 1]
    if (next) {
      paused.value = false
      return seek(next.fromSec)
    }
    const span = loop()
    if (!span) return
    seek(span.startSec)
    void play()
  }

  function onVolume() {
    if (!video.value) return
    muted.value = video.value.muted
    volume.value = video.value.volume
  }
  function setMuted(isMuted: boolean) {
    muted.value = isMuted
    if (video.value) video.value.muted = isMuted
  }
  function setVolume(next: number) {
    if (!video.value) return
    video.value.volume = clampToBounds(next, { min: 0, max: 1 })
    video.value.muted = next <= 0
  }

  function onLoadedMetadata() {
    const element = video.value
    if (!element) return
    nextSec = undefined
    element.playbackRate = scrubbing.value ? 0 : 1
    const lastSec = files().at(-1)?.untilSec ?? Infinity
    duration.value = [lastSec, element.duration].find(Number.isFinite) ?? knownSec?.() ?? 0
    shape.value = element.videoHeight > 0 ? element.videoWidth / element.videoHeight : 0
    if (isSilent()) element.muted = true
    onVolume()
    hasMetadata.value = true
    // If the browser can't decode the picture, it plays only the sound, without an error.
    failed.value = element.videoWidth === 0
    onMetadata(duration.value)
    const place = lastPlace
    lastPlace = undefined
    if (place?.clipId !== clipId()) return
    paused.value = place.isPaused
    seek(placeIn(duration.value, place))
    if (place.isPaused) element.pause()
    else void play()
  }

  function onProgress() {
    const { buffered } = video.value ?? {}
    bufferedSec.value = fromSec() + (buffered?.length ? buffered.end(buffered.length - 1) : 0)
  }

  function onError() {
    if (!released.value) failed.value = true
  }

  /** Ignores events of an earlier clip's video that arrive after the next one has replaced it. */
  const ofVideo =
    (listen: () => void) =>
    ({ target }: Event) => {
      if (target === video.value) listen()
    }

  /** The next version of the clip goes on from here. */
  function keepPlace(cutSec = 0) {
    if (!hasMetadata.value) return
    lastPlace = {
      clipId: clipId(),
      atSec: time.value,
      durationSec: duration.value,
      cutSec,
      isPaused: paused.value,
    }
  }

  /** For the template that draws the video. Each clip has an element of its own, as loud as the one before. */
  function attach(element: unknown) {
    video.value = element instanceof HTMLVideoElement ? element : null
    if (!video.value) return
    video.value.volume = volume.value
    video.value.muted = muted.value
  }

  /** Closes the file at once. */
  function release(cutSec = 0) {
    const element = video.value
    keepPlace(cutSec)
    released.value = true
    if (!element) return
    still.value = pictureOf(element)
    element.pause()
    element.removeAttribute('src')
    element.load()
  }

  function reload() {
    failed.value = false
    released.value = false
  }

  /** For another clip. */
  function reset() {
    time.value = duration.value = bufferedSec.value = 0
    paused.value = true
    failed.value = hasMetadata.value = scrubbing.value = released.value = false
    fileIndex.value = shape.value = 0
    nextSec = still.value = undefined
    frames.pause()
  }

  return reactive({
    time,
    duration,
    bufferedSec,
    paused,
    muted,
    volume,
    scrubbing,
    failed,
    hasMetadata,
    released,
    still,
    isReady,
    shape,
    /** Of the file that holds the playhead, also while it is closed. */
    fileSrc,
    src,
    attach,
    listeners: {
      loadedmetadata: ofVideo(onLoadedMetadata),
      timeupdate: ofVideo(onTime),
      seeked: ofVideo(onSeeked),
      play: ofVideo(onPlay),
      pause: ofVideo(onPause),
      ended: ofVideo(onEnded),
      volumechange: ofVideo(onVolume),
      progress: ofVideo(onProgress),
      error: ofVideo(onError),
    },
    seek,
    toggle,
    pause: () => video.value?.pause(),
    setMuted,
    setVolume,
    keepPlace,
    release,
    reload,
    reset,
  })
}
