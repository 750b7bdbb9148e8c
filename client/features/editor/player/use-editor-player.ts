import { useRafFn } from '@vueuse/core'
import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { clampToBounds, type Span } from '../timeline/span.ts'
import { fileIndexAt, type PlayedFile } from './played-files.ts'

/** When a selected part is repeated, this is how close to its end the video jumps back to its start. */
const LOOP_TOLERANCE_SEC = 0.03
const SAME_LENGTH_SEC = 0.1

/** The position at which a file was closed. The page may close the viewer for an edit, and open it again afterwards. */
let lastPlace: (Place & { clipId: string; isPaused: boolean }) | undefined

interface Place {
  atSec: number
  durationSec: number
  /** How much a trim removes from the beginning. */
  cutSec: number
}

/** The same position in the new file. If the length hasn't changed, nothing was removed. */
const placeIn = (durationSec: number, place: Place) =>
  Math.abs(durationSec - place.durationSec) < SAME_LENGTH_SEC ? place.atSec : place.atSec - place.cutSec

export interface EditorPlayerOptions {
  clipId: () => string
  /** In the order in which they are played; empty while no clip is open. */
  files: () => readonly PlayedFile[]
  /** The length of a file that is still being recorded, which doesn't contain it yet. */
  knownSec?: () => number | undefined
  /** The file has no sound. */
  isSilent: () => boolean
  /** Repeats only this part. Undefined plays the whole clip. */
  loop: () => Span | undefined
  onMetadata: (durationSec: number) => void
}

export type EditorPlayer = ReturnType<typeof useEditorPlayer>

/** The visible frame as a picture. Undefined for videos from another origin, which the browser doesn't let us read. */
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

/** The viewer's video, and the state of its controls. */
export function useEditorPlayer({ clipId, files, knownSec, isSilent, loop, onMetadata }: EditorPlayerOptions) {
  const video = shallowRef<HTMLVideoElement | null>(null)
  const time = ref(0)
  const duration = ref(0)
  const bufferedSec = ref(0)
  const paused = ref(true)
  const muted = ref(false)
  const volume = ref(1)
  /**
   * Holds the picture still, even if the clip is playing: while the player drags the playhead or an end of the trim, or
   * while a question is open.
   */
  const scrubbing = ref(false)
  const failed = ref(false)
  const hasMetadata = ref(false)
  const released = ref(false)
  /** Replaces the video while its file is closed. */
  const still = shallowRef<string>()
  const isReady = computed(() => hasMetadata.value && duration.value > 0)
  /** Width divided by height; 0 until it is known. */
  const shape = ref(0)

  const fileIndex = ref(0)
  const file = computed(() => files()[fileIndex.value])
  const fromSec = () => file.value?.fromSec ?? 0
  const fileSrc = computed(() => file.value?.src)
  const src = computed(() => (released.value ? undefined : fileSrc.value))
  // A recording can have several files. If one is missing or unfinished, the next one may still play.
  watch(fileSrc, () => (failed.value = false), { flush: 'sync' })

  /** False while another file of the same recording is being loaded. */
  const hasOpened = (element: HTMLVideoElement) => element.readyState > 0 && element.getAttribute('src') === src.value

  /** A seek that was requested while another was running. Only the last one counts. */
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
    // Between two seeks, the video still reports the time of the first.
    if (!element || released.value || scrubbing.value || element.seeking || nextSec !== undefined) return
    if (!hasOpened(element)) return
    time.value = Math.min(fromSec() + element.currentTime, file.value?.untilSec ?? Infinity)
    const span = loop()
    if (span && !element.paused && isPastLoop(span)) seek(span.startSec)
  }
  // The video reports its time only four times a second, which is too seldom for a smooth playhead and an exact loop.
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

  /** Remembers the position for the next version of the clip. */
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

  /** Call it with the video element. Each clip has its own, which gets the volume of the last one. */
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

  /** Call it before another clip is opened. */
  function reset() {
    time.value = duration.value = bufferedSec.value = 0
    paused.value = true
    failed.value = hasMetadata.value = scrubbing.value = released.value = false
    fileIndex.value = shape.value = 0
    nextSec = still.value = undefined
    frames.pause()
  }

  return reactive({
    video,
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
    /** The file that contains the current position, even while it is closed. */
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
