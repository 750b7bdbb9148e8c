import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { argList } from '../../media/tool/arg-list.ts'
import type { AudioDevice } from '../game-platform.ts'
import type { SoundDevices, SoundSystem } from './sound-system.ts'

const LIST_TIMEOUT_MS = 3_000
/** Fifty milliseconds. Smaller ones wake the machine all the time; a new clip would have to wait for larger ones. */
const PIECE_BYTES = 9_600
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
  canHear: (tool) => tool.opens('pulse'),
  inputOf: ({ id }) => argList`-f pulse -sample_rate 48000 -channels 2 -fragment_size ${PIECE_BYTES} -i ${id}`,
}

async function listDevices(): Promise<SoundDevices> {
  try {
    const [sources, input, output] = await Promise.all([
      askServer('--format=json', 'list', 'sources'),
      askServer('get-default-source'),
      askServer('get-default-sink'),
    ])
    const all = JSON.parse(sources) as ServerSource[]
    return {
      inputs: all
        .filter(({ monitor_source: repeats }) => !repeats)
        .map((source) => asDevice(source, source.name === input.trim())),
      outputs: all
        .filter(({ monitor_source: repeats }) => repeats)
        .map((source) => asDevice(source, source.monitor_source === output.trim())),
    }
  } catch {
    return NO_SOUND
  }
}

function asDevice({ name, description = name }: ServerSource, isDefault: boolean): AudioDevice {
  return { id: name, name: description, isDefault }
}

async function askServer(...question: string[]) {
  return (await execute('pactl', question, { timeout: LIST_TIMEOUT_MS })).stdout
}
