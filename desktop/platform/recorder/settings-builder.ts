/*
 * Turns the choices for one recording into settings, looking up each source in the lists of
 * windows, monitors and sound devices given at the beginning. The calls return the same builder
 * and can be chained. Sounds add up, while a later picture replaces an earlier one, and `build`
 * refuses to go on without a picture or an encoder.
 */
import type {
  AudioSource,
  AudioTrackOptions,
  CaptureSettings,
  RecorderMonitor,
  SettingsBuilder,
  SettingsBuilderOptions,
} from '../game-platform.ts'
import type { RecordableWindow } from './picture-source.ts'
import { type SoundDevices, USUAL_MICROPHONE } from './sound-system.ts'

const FRAME_RATE = 30

/** What a built recording shows. */
export type ChosenPicture = { window: RecordableWindow } | { monitor: RecorderMonitor }

interface DesktopNow {
  monitors: readonly RecorderMonitor[]
  windows: readonly RecordableWindow[]
  sounds: SoundDevices
  encoders: readonly { type: string }[]
}

/**
 * Collects the sources of one recording. The built settings hold only sizes, encoder and sound, as the host knows them,
 * so `onBuilt` passes on which picture belongs to them.
 */
export function createSettingsBuilder(
  { includeDefaultAudioSources = true, separateAudioTracks = false, videoEncoder }: SettingsBuilderOptions,
  { monitors, windows, sounds, encoders }: DesktopNow,
  onBuilt: (settings: CaptureSettings, picture: ChosenPicture) => void,
): SettingsBuilder {
  let picture: ChosenPicture | undefined
  const inputs: AudioSource[] = []
  const outputs: AudioSource[] = []

  // Prefers the device marked as default, then the first. Without any device it adds nothing and
  // doesn't fail, so a machine without a microphone can still record.
  function addDefault(kind: 'input' | 'output', options: AudioTrackOptions = {}) {
    const devices = kind === 'input' ? sounds.inputs : sounds.outputs
    const device = devices.find(({ isDefault }) => isDefault) ?? devices[0]
    if (!device) return builder
    // Only a microphone that is the default gets the general id; one taken merely because it comes
    // first keeps its own.
    const id = kind === 'input' && device.isDefault ? USUAL_MICROPHONE : device.id
    const chosen = kind === 'input' ? inputs : outputs
    chosen.push({ id, name: device.name, ...options })
    return builder
  }

  function show(window: RecordableWindow | undefined) {
    if (!window) throw new Error('the program has no window to record')
    picture = { window }
    return builder
  }

  const builder: SettingsBuilder = {
    addGameSource: ({ gameProcess }) =>
      show(
        windows.find(({ pid, executable }) =>
          typeof gameProcess === 'number' ? pid === gameProcess : sameName(executable, gameProcess),
        ),
      ),
    addWindowSource({ executable, windowTitle }) {
      const ofProgram = windows.filter((window) => sameName(window.executable, executable))
      // Titles change while a program runs, so without a match its first window is taken. `show`
      // throws if it has none.
      return show(ofProgram.find(({ title }) => title.trim() === windowTitle) ?? ofProgram[0])
    },
    addScreenSource({ monitorId }) {
      const monitor = monitors.find(({ id }) => id === monitorId)
      if (!monitor) throw new Error(`there is no monitor ${monitorId}`)
      picture = { monitor }
      return builder
    },
    addAudioCapture({ id, name }, options = {}) {
      if (![...sounds.inputs, ...sounds.outputs].some((device) => device.id === id))
        throw new Error(`there is no sound device ${name}`)
      inputs.push({ id, name, ...options })
      return builder
    },
    addAudioDefaultCapture: addDefault,
    build() {
      if (!picture) throw new Error('a recording needs a picture')
      // A width of 0 leaves both sizes out of the settings below.
      const size = 'monitor' in picture ? picture.monitor.rect : picture.window
      // An encoder that was asked for but isn't in the list gives way to the first, so the order
      // of the list matters.
      const encoder = encoders.find(({ type }) => type === videoEncoder) ?? encoders[0]
      if (!encoder) throw new Error('there is no video encoder')
      const settings: CaptureSettings = {
        videoSettings: {
          fps: FRAME_RATE,
          ...(size.width > 0 && { baseWidth: even(size.width), baseHeight: even(size.height) }),
        },
        videoEncoderSettings: { type: encoder.type, keyint_sec: 1 },
        audioSettings: { inputs, outputs },
      }
      // The receiver gets the very object that the caller gets, so it can recognise the settings
      // later. The sound lists aren't copied either: a source added after this still appears in
      // them.
      onBuilt(settings, picture)
      return settings
    },
  }
  // Has to stay below `builder`, which `addDefault` returns and which can't be read before its
  // declaration has run.
  if (includeDefaultAudioSources) {
    addDefault('output', { tracks: 1 })
    addDefault('input', { tracks: separateAudioTracks ? 5 : 1 })
  }
  return builder
}

/**
 * Rounds down to an even number, but never below 2: 1081 becomes 1080, and 1 becomes 2.
 */
const even = (length: number) => Math.max(2, Math.floor(length / 2) * 2)
const sameName = (name: string, other: string) => name.toLowerCase() === other.toLowerCase()
