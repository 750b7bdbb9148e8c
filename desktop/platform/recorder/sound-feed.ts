import type { Writable } from 'node:stream'
import { messageOf } from '../../../shared/message-of.ts'
import type { AudioSource } from '../game-platform.ts'
import { createEvenSound, type EvenSound, type SoundFormat, USUAL_FORMAT } from './even-sound.ts'
import type { SoundStream, SoundSystem } from './sound-system.ts'

/** Games play sound in tiny pieces, hundreds a second. Reading them less often saves processor time. */
const READ_EVERY_MS = 50
const LOOK_FOR_DEVICE_MS = 1_000

const complaints = new Set<string>()
export function complainOnce(text: string) {
  if (complaints.has(text)) return
  complaints.add(text)
  console.warn(text)
}

/** Where there is nothing to hear. Clips have a sound track all the same, as players expect one. */
export const NO_SOUND: AudioSource = { id: '', name: 'nothing' }

/** Hears the sources of a recording for as long as it runs. */
export interface SoundFeeds {
  /** Records from these sources from now on. Returns the format in which the media tool will get each. */
  hear(sources: readonly AudioSource[]): readonly SoundFormat[]
  /**
   * Writes the sound of each source from `fromMs` on to its pipe. Returns a function that ends this; what is recorded
   * until the next call is kept for that. `onOtherFormat` is called when a source changes its format, which needs a new
   * run of the tool.
   */
  give(pipes: readonly Writable[], fromMs: number, onOtherFormat: () => void): () => void
  /** Lets go of the devices; a tool that still listens hears them anew. */
  close(): void
}

export function createSoundFeeds(soundSystem: SoundSystem): SoundFeeds {
  let ears: readonly Ear[] = []

  return {
    hear(sources) {
      const before = ears
      ears = sources.map(
        (source) => before.find(({ sourceId }) => sourceId === source.id) ?? createEar(soundSystem, source),
      )
      for (const ear of before) if (!ears.includes(ear)) ear.close()
      return ears.map((ear) => ear.format())
    },
    give(pipes, fromMs, onOtherFormat) {
      const feeds = ears.flatMap((ear, index) => {
        const pipe = pipes[index]
        return pipe ? [{ ear, sound: createEvenSound(pipe, fromMs, ear.format()) }] : []
      })
      const timer = setInterval(() => {
        for (const { ear, sound } of feeds) if (!ear.pass(sound)) onOtherFormat()
      }, READ_EVERY_MS)
      return () => clearInterval(timer)
    },
    close: () => ears.forEach((ear) => ear.close()),
  }
}

type Ear = ReturnType<typeof createEar>

/** Follows one source: a device may come late, go away, or give its place to another. */
function createEar(soundSystem: SoundSystem, source: AudioSource) {
  let open: { device: string; stream: SoundStream } | undefined
  let format: SoundFormat = USUAL_FORMAT
  let lookedAtMs = -Infinity

  function close() {
    open?.stream.close()
    open = undefined
  }

  function followDevice() {
    if (performance.now() - lookedAtMs < LOOK_FOR_DEVICE_MS) return
    lookedAtMs = performance.now()
    const device = source === NO_SOUND ? undefined : soundSystem.deviceOf(source)
    if (device === open?.device) return
    close()
    if (!device) return
    open = { device, stream: soundSystem.openStream(source, device) }
    format = open.stream.format
  }

  return {
    sourceId: source.id,
    format: () => format,
    close,
    /** False when the device gives another format by now: what is heard waits. */
    pass(sound: EvenSound) {
      try {
        followDevice()
        if (format !== sound.format) return false
        open?.stream.read().forEach(sound.add)
      } catch (error) {
        close()
        complainOnce(`[recorder] nothing is heard of ${source.name}: ${messageOf(error)}`)
      }
      sound.fillSilence({ mayFollow: open !== undefined })
      return true
    },
  }
}
