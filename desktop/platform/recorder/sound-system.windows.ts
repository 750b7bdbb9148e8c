import { messageOf } from '../../../shared/message-of.ts'
import { argList } from '../../media/tool/arg-list.ts'
import { FIRST_FURTHER_PIPE } from '../../processes/start-process.ts'
import type { AudioSource } from '../game-platform.ts'
import { defaultDevice, type Direction, listDevices, openStream, type SoundStream } from './core-audio.windows.ts'
import { createEvenSound, type EvenSound, SOUND_RATE } from './even-sound.ts'
import type { SoundSystem } from './sound-system.ts'

const READ_EVERY_MS = 50
const LOOK_FOR_DEVICE_MS = 1_000

/** Stands for whichever output the player hears, also when that changes in the middle of a game. */
const HEARD_OUTPUT = 'heard-output'

const complaints = new Set<string>()
function complainOnce(text: string) {
  if (complaints.has(text)) return
  complaints.add(text)
  console.warn(text)
}

export const soundSystem: SoundSystem = {
  async listDevices() {
    try {
      const heard = listDevices('output').find(({ isDefault }) => isDefault)
      return { inputs: listDevices('input'), outputs: heard ? [{ ...heard, id: HEARD_OUTPUT }] : [] }
    } catch (error) {
      complainOnce(`[recorder] no sound devices: ${messageOf(error)}`)
      return { inputs: [], outputs: [] }
    }
  },
  canHear: () => true,
  inputOf: (_source, place, fromMs) => [
    ...argList`-itsoffset ${fromMs / 1000} -f s16le -ar ${SOUND_RATE} -ac 2 -i pipe:${FIRST_FURTHER_PIPE + place}`,
  ],
  feed(pipes, sources, fromMs) {
    const feeds = sources.flatMap((source, index) => {
      const pipe = pipes[index]
      return pipe ? [createFeed(source, createEvenSound(pipe, fromMs))] : []
    })
    const timer = setInterval(() => feeds.forEach((feed) => feed.pass()), READ_EVERY_MS)
    return () => {
      clearInterval(timer)
      feeds.forEach((feed) => feed.close())
    }
  },
}

/** Follows one source: a device may come late, go away, or give its place to another. */
function createFeed({ id, name }: AudioSource, sound: EvenSound) {
  const direction: Direction = id === HEARD_OUTPUT ? 'output' : 'input'
  let open: { device: string; stream: SoundStream } | undefined
  let lookedAtMs = -Infinity

  function close() {
    open?.stream.close()
    open = undefined
  }

  function followDevice() {
    if (performance.now() - lookedAtMs < LOOK_FOR_DEVICE_MS) return
    lookedAtMs = performance.now()
    const device = direction === 'output' ? defaultDevice(direction) : id
    if (device === open?.device) return
    close()
    if (device) open = { device, stream: openStream(direction, device) }
  }

  return {
    close,
    pass() {
      try {
        followDevice()
        open?.stream.read().forEach(sound.add)
      } catch (error) {
        close()
        complainOnce(`[recorder] nothing is heard of ${name}: ${messageOf(error)}`)
      }
      sound.fillSilence()
    },
  }
}
