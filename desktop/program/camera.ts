/*
 * Connects the camera's recording with the library. While a recorder is armed, `capture` fills
 * `footage`; for a finished clip `findTracks` cuts a facecam track from it, and `burnAfterCapture`
 * draws that into the picture and then settles the clip. `finishLastRun` takes the same two steps
 * for clips left over from before this start. The recorder comes later, through `followRecorder`,
 * and until then no microphone name is known.
 */
import { join } from 'node:path'
import { settings as settingsFamily } from '../../shared/bridge/settings.ts'
import { createAttachCamera } from '../camera/attach-camera.ts'
import { createCameraCapture } from '../camera/camera-capture.ts'
import type { ClipTime } from '../camera/clock-error.ts'
import { createFootage } from '../camera/footage.ts'
import type { RecorderService } from '../capture/recorder/recorder-service.ts'
import type { CapturedClip } from '../library/captures/capture-intake.ts'
import { createClipCameras } from '../library/edits/clip-cameras.ts'
import { createBorderPictures } from '../media/camera/border-pictures.ts'
import type { Camera } from '../shell/settings/settings-services.ts'
import { startService } from '../shell/start/start-service.ts'
import type { Host } from './host.ts'
import type { LibraryPart } from './library.ts'

export type CameraPart = ReturnType<typeof createCameraPart>
/**
 * Just what the camera needs of the recorder, so that followRecorder depends on nothing else of
 * it.
 */
type FollowedRecorder = Pick<RecorderService, 'chosenMicrophoneName' | 'onArmedChange'>

/** The player's camera: recorded while a game is, cut for each clip and drawn into it. */
export function createCameraPart(
  { runtime, configuration, settings, isQuitting }: Host,
  { library, ffmpegPath }: LibraryPart,
) {
  const { app, bridge, dialogs, system, windows } = runtime
  const { userData } = app.folders
  // Divides the clips of earlier runs from those of this one in finishLastRun, so it is taken
  // once, while the part is built.
  const startedAtMs = Date.now()
  let recorder: FollowedRecorder | undefined

  const footage = createFootage({
    folder: join(userData, 'kestova-facecam'),
    // Start times of the jobs that are still capturing; jobs in later stages are left out. Read
    // afresh on each call, because the list changes while clips are made.
    clipsAskedAtMs: () =>
      library.processing.list().flatMap((job) => (job.stage === 'capturing' ? [job.startedAtMs] : [])),
    owedClips: library.owedTracks,
  })
  const capture = createCameraCapture({
    surroundings: { windows, bridge },
    settings,
    footage,
    deviceAccess: system.deviceAccess,
    microphoneLabel: async () => recorder?.chosenMicrophoneName(),
    // `isFailing` is a constant declared further down, so this callback must not be called before
    // createCameraCapture has returned.
    onFailureChanged: () => bridge.send(settingsFamily.onFacecamFailing, isFailing()),
  })
  const isFailing = () => capture.lastFailure() !== undefined
  // Turns an empty name into undefined, so that callers have one value for no camera.
  const recordingLabel = () => capture.capturingCamera() || undefined
  const attachCamera = createAttachCamera({
    ffmpegPath,
    capture,
    footage,
    tracks: library.cameraTracks,
    // Looks up the offset at the time of use, for the camera that is recording then, so a change
    // of camera or setting counts for the next clip.
    timing: () => settings.facecamOffset(recordingLabel()),
  })

  const borders = createBorderPictures({
    folder: join(userData, 'facecam-borders'),
    ffmpegPath,
    serviceUrl: configuration.serviceUrl,
  })
  const cameras = createClipCameras(library, {
    ffmpegPath,
    layout: () => settings.get('facecamLayout'),
    keepsSeparateTrack: () => settings.get('facecamSeparateTrack'),
    borderPicturePath: borders.borderPicturePath,
  })

  async function findTracks(clip: ClipTime) {
    const facecam = await attachCamera(clip)
    // While the program quits, no camera track may only mean that time ran out. Throwing keeps
    // that apart from undefined, the plain answer that there is none for this clip.
    if (!facecam && isQuitting()) throw new Error('Kestova ends first')
    return facecam && { facecam }
  }

  async function burnAfterCapture({ manifest, finalPath }: Pick<CapturedClip, 'manifest' | 'finalPath'>) {
    // The burn comes first and the clip is settled after it. Whether the program quits is asked
    // after the wait, because quitting can begin while the burn runs; the clip is then left
    // unsettled.
    if (manifest) await cameras.burnAfterCapture(manifest, finalPath)
    if (!isQuitting()) await library.settleTracks(finalPath)
  }

  /** Adds the camera to clips of the last run that it had no time left for when the program ended. */
  async function finishLastRun() {
    for (const clip of library.owedTracks()) {
      const { clipPath } = clip
      // Clips of this run are taken care of as they are recorded. With a start at 1000, a clip
      // that ended at 1000 is finished here and one that ended at 1001 is passed over.
      if (clip.clipEndMs > startedAtMs) continue
      const known = library.readManifest(clipPath)
      // A facecam track that is already in the manifest is used again; otherwise it is cut now and
      // added.
      const manifest = known?.tracks.facecam ? known : await library.addTracks(clipPath, () => findTracks(clip))
      // The manifest is handed on only if the camera is not in the picture yet. Without it
      // burnAfterCapture skips the drawing and just settles the clip, so the camera is not drawn
      // twice.
      await burnAfterCapture({ finalPath: clipPath, ...(manifest && !manifest.facecamBurnedIn && { manifest }) })
      await library.onClipWritten()
    }
  }

  const choices: Camera = {
    refresh: capture.refresh,
    isFailing,
    recordingLabel,
    access: async () => ({ state: await system.deviceAccess('camera'), canPrompt: false }),
    ensureAccess: () => system.deviceAccess('camera'),
    openPrivacySettings: () => system.openDevicePrivacy('camera'),
    async chooseBorder() {
      const filters = [{ name: 'PNG or WebP', extensions: ['png', 'webp'] }]
      const [path] = await dialogs.open({ kind: 'file', filters })
      // No path means that the player closed the dialog without a choice.
      return path === undefined ? { ok: false, problem: 'cancelled' } : borders.readBorderPictureFile(path)
    },
    borderPreview: async (image) => (await borders.borderPicturePreview(image)) ?? null,
  }
  return {
    borders,
    settings: choices,
    failure: () => capture.lastFailure()?.reason,
    /** Records the camera whenever this recorder records a game, with the same microphone. */
    followRecorder(followed: FollowedRecorder) {
      // Set before the subscription, so that the microphone's name can be found even if the first
      // notice comes at once.
      recorder = followed
      followed.onArmedChange(capture.noteRecorderArmed)
    },
    /** Whether new clips are to get the camera. */
    isWanted: () => settings.get('facecamEnabled'),
    findTracks,
    burnAfterCapture,
    start: capture.refresh,
    finishLastRun: () => startService('[facecam] the last clips get no camera', finishLastRun),
    stops: { facecam: capture.stop },
    handlers: { facecam: cameras.handlers },
  }
}
