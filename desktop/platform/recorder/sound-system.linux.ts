/*
 * Finds the sound devices by asking `pactl` and leaves the hearing itself to the PulseAudio
 * streams. Listing puts three questions at once; if one fails or the JSON can't be parsed, the
 * lists are empty and a complaint is logged instead of an error being thrown.
 */
import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { messageOf } from '../../../shared/message-of.ts'
import type { AudioDevice } from '../game-platform.ts'
import { HEARD_OUTPUT, HEARING_MICROPHONE, openStream } from './pulse-audio.linux.ts'
import { complainOnce } from './sound-feed.ts'
import { type SoundDevices, type SoundSystem, USUAL_MICROPHONE } from './sound-system.ts'

/** While a game loads, the answer may take seconds; without it, the whole game would be recorded in silence. */
const LIST_TIMEOUT_MS = 10_000
const execute = promisify(execFile)

const NO_SOUND: SoundDevices = { inputs: [], outputs: [] }

interface ServerSource {
  name: string
  description?: string
  /** The output that this source repeats; empty for microphones. */
  monitor_source?: string
}

export const soundSystem: SoundSystem = {
  listDevices,
  // Other ids pass unchanged, so the answer for a source stays the same and its ear opens a new
  // stream only after an error.
  deviceOf: ({ id }) => (id === USUAL_MICROPHONE ? HEARING_MICROPHONE : id),
  openStream: (_source, device) => openStream(device),
}

async function listDevices(): Promise<SoundDevices> {
  try {
    const [sources, input, output] = await Promise.all([
      askServer('--format=json', 'list', 'sources'),
      askServer('get-default-source'),
      askServer('get-default-sink'),
    ])
    const all = JSON.parse(sources) as ServerSource[]
    const outputs = all.filter(({ monitor_source: repeats }) => repeats)
    // The answer ends with a line break, which would spoil the comparison. Without a match, the
    // first output stands in.
    const heard = outputs.find(({ monitor_source: repeats }) => repeats === output.trim()) ?? outputs[0]
    // The heard output is listed twice: first as the default under the fixed id, then under its
    // own name among all outputs.
    return {
      inputs: all
        .filter(({ monitor_source: repeats }) => !repeats)
        .map((source) => asDevice(source, source.name === input.trim())),
      outputs: heard
        ? [{ ...asDevice(heard, true), id: HEARD_OUTPUT }, ...outputs.map((source) => asDevice(source, false))]
        : [],
    }
  } catch (error) {
    complainOnce(`[recorder] no sound devices: ${messageOf(error)}`)
    return NO_SOUND
  }
}

function asDevice({ name, description = name }: ServerSource, isDefault: boolean): AudioDevice {
  return { id: name, name: description, isDefault }
}

async function askServer(...question: string[]) {
  return (await execute('pactl', question, { timeout: LIST_TIMEOUT_MS })).stdout
}
