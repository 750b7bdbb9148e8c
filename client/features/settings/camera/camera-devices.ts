import { ref, shallowRef } from 'vue'
import { getBridge } from '../../../core/build.ts'

export interface CameraDevice {
  id: string
  name: string
  /** The system's name for the camera. It may be empty. */
  label: string
}

export const openCameraPrivacySettings = () =>
  getBridge()
    ?.settings.openCameraPrivacySettings()
    .catch(() => false)

/** Returns true only if the permission was certainly denied. */
export async function cameraAccessDenied(): Promise<boolean> {
  const access = await getBridge()
    ?.settings.ensureCameraAccess()
    .catch(() => undefined)
  return access === 'denied'
}

export const stopCamera = (stream: MediaStream | undefined) => stream?.getTracks().forEach((track) => track.stop())

/** Opens and closes a camera, because the browser doesn't tell their names before. */
const unlockCameraLabels = () => navigator.mediaDevices.getUserMedia({ video: true }).then(stopCamera, () => {})

export function useCameraDevices() {
  const devices = shallowRef<readonly CameraDevice[]>([])
  const loading = ref(false)
  const blocked = ref(false)
  /** No camera can be chosen, for whatever reason. */
  const unavailable = ref(false)

  async function list() {
    blocked.value = await cameraAccessDenied()
    if (blocked.value) return []
    await unlockCameraLabels()
    const found = await navigator.mediaDevices.enumerateDevices()
    return found
      .filter(({ kind, deviceId }) => kind === 'videoinput' && deviceId !== '')
      .map(({ deviceId, label }, place) => ({ id: deviceId, name: label || `Camera ${place + 1}`, label }))
  }

  return {
    devices,
    loading,
    blocked,
    unavailable,
    async refresh() {
      loading.value = true
      devices.value = await list().catch(() => [])
      unavailable.value = devices.value.length === 0
      loading.value = false
    },
  }
}
