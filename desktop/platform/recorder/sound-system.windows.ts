/*
 * Joins the Core Audio functions to the interface through which the recorder hears sound. A
 * source's id alone decides its direction, and whether its device is looked up anew or is the id
 * itself.
 */
import { messageOf } from '../../../shared/message-of.ts'
import type { AudioSource } from '../game-platform.ts'
import { defaultDevice, type Direction, listDevices, openStream } from './core-audio.windows.ts'
import { complainOnce } from './sound-feed.ts'
import { type SoundSystem, USUAL_MICROPHONE } from './sound-system.ts'

/** Stands for whichever output the player hears, also when that changes in the middle of a game. */
const HEARD_OUTPUT = 'heard-output'

const directionOf = ({ id }: AudioSource): Direction => (id === HEARD_OUTPUT ? 'output' : 'input')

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
  // The default is asked for on every call. When it changes, the ear that compares the answers
  // closes its stream and opens one on the new device.
  deviceOf: (source) =>
    [HEARD_OUTPUT, USUAL_MICROPHONE].includes(source.id) ? defaultDevice(directionOf(source)) : source.id,
  openStream: (source, device) => openStream(directionOf(source), device),
}
