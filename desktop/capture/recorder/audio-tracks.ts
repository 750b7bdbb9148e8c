import type {
  AudioDevice,
  AudioTrackOptions,
  CaptureSettings,
  RecorderPackage,
  SettingsBuilder,
} from '../../platform/game-platform.ts'

/** Track 1 holds everything that is heard, track 3 the microphone alone. */
const GAME_TRACKS = 1
const MICROPHONE_TRACKS = 5
export const ISOLATED_MICROPHONE_MASK = 5
const MICROPHONE_VOLUME = 2

export interface AudioBase {
  builder: SettingsBuilder
  /** The package has put its own choice of sounds in, the microphone among them. */
  carriesDefaultMicrophone: boolean
}

export type MicrophoneChoice = { kind: 'off' } | { kind: 'device'; id: string; name: string } | { kind: 'default' }

/** Begins the settings with the game's sound alone, or with the package's own sources where it knows no other way. */
export async function createAudioBase(recorder: RecorderPackage, videoEncoder: string | undefined): Promise<AudioBase> {
  try {
    const builder = await recorder.createSettingsBuilder({
      includeDefaultAudioSources: false,
      separateAudioTracks: true,
      ...(videoEncoder && { videoEncoder }),
    })
    if (builder.addAudioDefaultCapture) {
      builder.addAudioDefaultCapture('output', { tracks: GAME_TRACKS })
      return { builder, carriesDefaultMicrophone: false }
    }
    console.warn('[recorder] addAudioDefaultCapture unavailable — keeping the default audio sources')
  } catch (error) {
    console.warn('[recorder] could not opt out of the default audio sources', error)
  }
  return { builder: await recorder.createSettingsBuilder(), carriesDefaultMicrophone: true }
}

/** The player's microphone. The system's default one if none is chosen, or the chosen one isn't connected. */
export function chooseMicrophone(
  devices: () => readonly AudioDevice[],
  { isWanted, deviceId }: { isWanted: boolean; deviceId: string | undefined },
): MicrophoneChoice {
  if (!isWanted) return { kind: 'off' }
  try {
    const all = devices()
    const device = all.find(({ id }) => id === deviceId)
    if (device) return { kind: 'device', id: device.id, name: device.name }
    if (all.length === 0)
      console.warn('[recorder] no microphone input device enumerated — falling back to the system default')
    return { kind: 'default' }
  } catch (error) {
    console.warn('[recorder] selecting a microphone failed', error)
    return { kind: 'off' }
  }
}

/** Adds the microphone; answers whether it has a track of its own. */
export function addMicrophone(
  { builder, carriesDefaultMicrophone }: AudioBase,
  choice: MicrophoneChoice,
): { isIsolated: boolean } {
  if (choice.kind === 'off') return { isIsolated: false }
  const ownTrack: [options?: AudioTrackOptions] = carriesDefaultMicrophone
    ? []
    : [{ tracks: MICROPHONE_TRACKS, volume: MICROPHONE_VOLUME }]
  try {
    if (choice.kind === 'default') {
      console.log('[recorder] recording the system default microphone')
      builder.addAudioDefaultCapture?.('input', ...ownTrack)
      return { isIsolated: !carriesDefaultMicrophone && builder.addAudioDefaultCapture !== undefined }
    }
    const { id, name } = choice
    console.log(`[recorder] recording microphone: ${name}`)
    builder.addAudioCapture({ id, name }, ...ownTrack)
    return { isIsolated: !carriesDefaultMicrophone }
  } catch (error) {
    console.warn('[recorder] adding microphone source failed', error)
    return { isIsolated: false }
  }
}

/** Leaves only the chosen microphone among the built inputs. False when that could not be made sure. */
export function keepOnlyMicrophone({ audioSettings }: CaptureSettings, choice: MicrophoneChoice): boolean {
  try {
    const { inputs } = audioSettings
    if (!Array.isArray(inputs)) return false
    const kept =
      choice.kind === 'off'
        ? undefined
        : choice.kind === 'default'
          ? inputs[0]
          : (inputs.find(({ id }) => id === choice.id) ??
            inputs.find(({ name }) => name === choice.name) ??
            inputs.at(-1))
    inputs.splice(0, inputs.length, ...(kept ? [kept] : []))
    return true
  } catch (error) {
    console.warn('[recorder] could not reconcile the microphone inputs', error)
    return false
  }
}
