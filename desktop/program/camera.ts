import { join } from 'node:path'
import { createAttachCamera } from '../camera/attach-camera.ts'
import { createCameraCapture } from '../camera/camera-capture.ts'
import type { ClipTime } from '../camera/clock-error.ts'
import { createFootage } from '../camera/footage.ts'
import type { RecorderService } from '../capture/recorder/recorder-service.ts'
import type { CapturedClip } from '../library/captures/capture-intake.ts'
import { createClipCameras } from '../library/edits/clip-cameras.ts'
import { createBorderPictures } from '../media/facecam/border-pictures.ts'
import type { Camera } from '../shell/settings/settings-services.ts'
import type { Host } from './host.ts'
import type { LibraryPart } from './library.ts'

export type CameraPart = ReturnType<typeof createCameraPart>

/** The player's camera: recorded while a game is, cut for each clip and drawn into it. */
export function createCameraPart(
  { runtime, settings }: Host,
  { library, ffmpegPath }: LibraryPart,
  recorder: () => Pick<RecorderService, 'chosenMicrophoneName'> | undefined,
) {
  const { app, bridge, dialogs, system, windows } = runtime
  const { userData } = app.folders

  const footage = createFootage({
    folder: join(userData, 'kestova-facecam'),
    clipsAskedAtMs: () =>
      library.processing.list().flatMap(({ stage, startedAtMs }) => (stage === 'capturing' ? [startedAtMs] : [])),
  })
  const capture = createCameraCapture({
    surroundings: { windows, bridge },
    settings,
    footage,
    deviceAccess: system.deviceAccess,
    microphoneLabel: async () => recorder()?.chosenMicrophoneName(),
  })
  const attachCamera = createAttachCamera({
    ffmpegPath,
    capture,
    footage,
    tracks: library.cameraTracks,
    isEnabled: () => settings.get('facecamEnabled'),
    timing: () => settings.facecamOffset(),
  })

  const borders = createBorderPictures({
    folder: join(userData, 'facecam-borders'),
    ffmpegPath: () => ffmpegPath,
  })
  const cameras = createClipCameras(library, {
    ffmpegPath: () => ffmpegPath,
    layout: () => settings.get('facecamLayout'),
    keepsSeparateTrack: () => settings.get('facecamSeparateTrack'),
    borderPicturePath: borders.borderPicturePath,
  })

  const choices: Camera = {
    refresh: capture.refresh,
    access: async () => ({ state: await system.deviceAccess('camera'), canPrompt: false }),
    ensureAccess: () => system.deviceAccess('camera'),
    openPrivacySettings: () => system.openDevicePrivacy('camera'),
    async chooseBorder() {
      const filters = [{ name: 'PNG or WebP', extensions: ['png', 'webp'] }]
      const [path] = await dialogs.open({ kind: 'file', filters })
      return path === undefined ? { ok: false, problem: 'cancelled' } : borders.readBorderPictureFile(path)
    },
    borderPreview: async (image) => (await borders.borderPicturePreview(image)) ?? null,
  }
  return {
    settings: choices,
    capturingCamera: capture.capturingCamera,
    failure: () => capture.lastFailure()?.reason,
    noteRecorderArmed: capture.noteRecorderArmed,
    async findTracks(clip: ClipTime) {
      const facecam = await attachCamera(clip)
      return facecam && { facecam }
    },
    burnAfterCapture: async ({ manifest, finalPath }: Pick<CapturedClip, 'manifest' | 'finalPath'>) =>
      manifest !== undefined && (await cameras.burnAfterCapture(manifest, finalPath)),
    start: capture.refresh,
    stops: { facecam: capture.stop },
    handlers: { facecam: cameras.handlers },
  }
}
