/*
 * Assembles everything one replay buffer needs before it can start. The recorder is asked what the
 * machine offers, then audio, picture and microphone are added to one shared builder, and the
 * built settings are tuned and stripped of unwanted microphones. It ends early with a word instead
 * of settings when there is no picture or when a microphone that is off might still be recorded.
 */
import type { CaptureSettings, RecorderPackage } from '../../platform/game-platform.ts'
import type { CaptureWindow, GameProcess } from '../following/game-process.ts'
import { addPicture, type AddedPicture, type FindGameWindow } from './add-picture.ts'
import { addMicrophone, chooseMicrophone, createAudioBase, keepOnlyMicrophone } from './audio-tracks.ts'
import type { CapturePlan } from './capture-plan.ts'
import {
  availableEncoders,
  chooseEncoder,
  describeSetup,
  SOFTWARE_ENCODER,
  tuneSettings,
  type LoadTier,
} from './encoder-tuning.ts'
import type { RecorderSettings } from './recorder-settings.ts'

interface BufferRequest {
  plan: CapturePlan
  window: CaptureWindow | undefined
  game: GameProcess | undefined
  tier: LoadTier
  /** "default" leaves the choice to the package. */
  encoder: 'setting' | 'software' | 'default'
}

export interface PreparedBuffer {
  settings: CaptureSettings
  picture: AddedPicture
  /** The encoder that was asked for by name. */
  askedEncoder: string | undefined
  /**
   * Taken from the machine's list, whichever encoder was asked for.
   */
  hasSoftwareEncoder: boolean
  sound: {
    /** What the player hears is recorded, Kestova's own sounds too. */
    hasOutput: boolean
    hasMicrophone: boolean
    hasIsolatedMicrophone: boolean
  }
  description: string
}

/** Builds the recorder's settings for one buffer, or says why there cannot be one. */
export async function prepareBuffer(
  recorder: RecorderPackage,
  { plan, window, game, tier, encoder }: BufferRequest,
  { settings, findGameWindow }: { settings: RecorderSettings; findGameWindow: FindGameWindow },
): Promise<PreparedBuffer | 'no-picture' | 'microphone-stays'> {
  const information = await recorder.queryInformation()
  const encoders = availableEncoders(information)
  // The software encoder is asked for without a look at the list; a chosen one that is not listed
  // becomes undefined, like "auto".
  const chosen = encoder === 'software' ? SOFTWARE_ENCODER : chooseEncoder(settings.get('videoEncoder'), encoders)
  const askedEncoder = encoder === 'default' ? undefined : chosen

  const audio = await createAudioBase(recorder, askedEncoder)
  const mode = settings.get('captureSourceMode')
  const { monitors } = information
  const picture = await addPicture(audio.builder, { plan, window, game, mode, monitors, findGameWindow })
  if (!picture) return 'no-picture'

  const microphone = chooseMicrophone(() => information.audio.inputDevices, {
    isWanted: settings.get('recordMicrophoneAudio'),
    deviceId: settings.get('microphoneDeviceId'),
  })
  const { isIsolated } = addMicrophone(audio, microphone)
  // Picture and microphone have to be on the builder by now, because the steps below work on the
  // built settings.
  const built = audio.builder.build()
  tuneSettings(built, {
    tier,
    captureHeight: settings.get('captureHeight'),
    bitrateKbps: settings.get('videoBitrateKbps'),
    canvas: picture.canvas,
  })
  const isSure = keepOnlyMicrophone(built, microphone)
  // The microphone is off, yet the audio base brings the default one along and its removal could
  // not be confirmed. Arming is refused, as the player's choice could not be kept.
  if (microphone.kind === 'off' && audio.carriesDefaultMicrophone && !isSure) {
    console.error(
      '[recorder] microphone is OFF but the built settings exposed no inputs list to strip on the default-sources fallback path — refusing to arm rather than risk recording an opted-out mic',
    )
    return 'microphone-stays'
  }
  // For `hasOutput`, a missing list of outputs counts as sound being recorded; only an empty list
  // means there is none.
  return {
    settings: built,
    picture,
    askedEncoder,
    hasSoftwareEncoder: encoders.some(({ type }) => type === SOFTWARE_ENCODER),
    sound: {
      hasOutput: built.audioSettings.outputs?.length !== 0,
      hasMicrophone: microphone.kind !== 'off',
      hasIsolatedMicrophone: isIsolated,
    },
    description: describeSetup(built, information),
  }
}
