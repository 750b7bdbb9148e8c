import type { Writable } from 'node:stream'
import { messageOf } from '../../../shared/message-of.ts'
import type { AudioSource } from '../game-platform.ts'
import { createEvenSound, type EvenSound } from './even-sound.ts'
import type { SoundStream, SoundSystem } from './sound-system.ts'

/** Games play in tiny pieces. Whoever woke up for each of them would do so hundreds of times a second. */
const READ_EVERY_MS = 50
const LOOK_FOR_DEVICE_MS = 1_000

const complaints = new Set<string>()
export function complainOnce(text: string) {
  if (complaints.has(text)) return
  complaints.add(text)
  console.warn(text)
}

/** Gives the media tool what is heard of each source from `fromMs` on, by a pipe for each. Answers how to end that. */
export function feedSounds(
  soundSystem: SoundSystem,
  pipes: readonly Writable[],
  sources: readonly AudioSource[],
  fromMs: number,
): () => void {
  const feeds = sources.flatMap((source, index) => {
    const pipe = pipes[index]
    return pipe ? [createFeed(soundSystem, source, createEvenSound(pipe, fromMs))] : []
  })
  const timer = setInterval(() => feeds.forEach((feed) => feed.pass()), READ_EVERY_MS)
  return () => {
    clearInterval(timer)
    feeds.forEach((feed) => feed.close())
  }
}

/** Follows one source: a device may come late, go away, or give its place to another. */
function createFeed(soundSystem: SoundSystem, source: AudioSource, sound: EvenSound) {
  let open: { device: string; stream: SoundStream } | undefined
  let lookedAtMs = -Infinity

  function close() {
    open?.stream.close()
    open = undefined
  }

  function followDevice() {
    if (performance.now() - lookedAtMs < LOOK_FOR_DEVICE_MS) return
    lookedAtMs = performance.now()
    const device = soundSystem.deviceOf(source)
    if (device === open?.device) return
    close()
    if (device) open = { device, stream: soundSystem.openStream(source, device) }
  }

  return {
    close,
    pass() {
      try {
        followDevice()
        open?.stream.read().forEach(sound.add)
      } catch (error) {
        close()
        complainOnce(`[recorder] nothing is heard of ${source.name}: ${messageOf(error)}`)
      }
      sound.fillSilence()
    },
  }
}
