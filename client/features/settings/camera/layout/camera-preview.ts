import { ref, shallowRef, watch } from 'vue'
import { cameraAccessDenied, stopCamera } from '../camera-devices.ts'

const USUAL_ASPECT = 4 / 3
const SIZE = { width: { ideal: 640 }, height: { ideal: 480 } }

/** Keeps the camera open while `isWanted` is true. With an empty id, the system chooses the camera. */
export function useCameraPreview(isWanted: () => boolean, deviceId: () => string) {
  const stream = shallowRef<MediaStream>()
  const problem = ref<'unavailable' | 'blocked'>()
  const aspect = ref(USUAL_ASPECT)

  watch(
    [isWanted, deviceId] as const,
    async ([isOpen, id], _before, onCleanup) => {
      let isStale = false
      onCleanup(() => {
        isStale = true
        stopCamera(stream.value)
        stream.value = undefined
      })
      problem.value = undefined
      if (!isOpen) return

      function fail(why: 'unavailable' | 'blocked') {
        if (isStale) return
        stream.value = undefined
        problem.value = why
        aspect.value = USUAL_ASPECT
      }
      try {
        if (await cameraAccessDenied()) return fail('blocked')
        if (isStale) return
        const video = { ...SIZE, ...(id && { deviceId: { exact: id } }) }
        const opened = await navigator.mediaDevices.getUserMedia({ video })
        if (isStale) return stopCamera(opened)
        stream.value = opened
        // Ends when the camera is unplugged. Otherwise, the last picture would stay.
        opened.getTracks().forEach((track) => track.addEventListener('ended', () => fail('unavailable')))
      } catch {
        fail('unavailable')
      }
    },
    { immediate: true },
  )

  return {
    stream,
    problem,
    aspect,
    /** Call it when a video element knows the size of the stream. */
    measure({ currentTarget: view }: Event) {
      if (view instanceof HTMLVideoElement && view.videoWidth && view.videoHeight)
        aspect.value = view.videoWidth / view.videoHeight
    },
  }
}
