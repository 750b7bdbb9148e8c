import koffi from 'koffi'
import type { AudioDevice } from '../game-platform.ts'
import { frameBytesOf, type HeardSound, type SoundFormat, USUAL_FORMAT } from './even-sound.ts'
import type { SoundStream } from './sound-system.ts'
import { describeWave, descriptionBytes, readWave, SHORT_DESCRIPTION_BYTES } from './wave-format.ts'

/** The sound devices of Windows, which it offers as COM objects: each method is known by its place in a table. */

export type Direction = 'output' | 'input'

type Com = bigint

const FLOWS = { output: 0, input: 1 }
const ACTIVE = 1
const ALL_CONTEXTS = 23
const READ = 0
const SHARED = 0
const LOOPBACK = 0x20000
/** Lets Windows convert the device's sound to the requested format. */
const CONVERTED = 0x88000000
const BUFFER_TICKS = 20_000_000n
const TICKS_PER_MS = 10_000
const IS_SILENT = 2
const HAS_NO_TIME = 4
/** Older packets can't have a correct time. */
const OLDEST_MS = 2_500
/** A microphone that gives only zeros for this long isn't working: even a quiet room has some noise. */
const SILENT_AFTER_MS = 5_000
const VALUE_BYTES = 24
const POINTER_AT = 8

const ole32 = koffi.load('ole32.dll')
const free = ole32.func('void CoTaskMemFree(void* memory)')
const createInstance = ole32.func(
  'int32_t CoCreateInstance(void* kind, void* outer, uint32_t context, void* what, _Out_ void** object)',
)
const clearValue = ole32.func('int32_t PropVariantClear(void* value)')
ole32.func('int32_t CoInitializeEx(void* reserved, uint32_t threads)')(null, 0)

const method = (place: number, name: string, parameters = '') => ({
  name,
  place,
  type: koffi.proto(`int32_t ${name}(void* self${parameters && `, ${parameters}`})`),
})
const release = method(2, 'Release')
const enumEndpoints = method(3, 'EnumAudioEndpoints', 'int flow, uint32_t states, _Out_ void** list')
const getDefaultEndpoint = method(4, 'GetDefaultAudioEndpoint', 'int flow, int role, _Out_ void** device')
const getDevice = method(5, 'GetDevice', 'str16 id, _Out_ void** device')
const getCount = method(3, 'GetCount', '_Out_ uint32_t* count')
const getItem = method(4, 'Item', 'uint32_t index, _Out_ void** device')
const activate = method(3, 'Activate', 'void* what, uint32_t context, void* options, _Out_ void** client')
const openProperties = method(4, 'OpenPropertyStore', 'uint32_t access, _Out_ void** properties')
const getId = method(5, 'GetId', '_Out_ void** id')
const getValue = method(5, 'GetValue', 'void* key, void* value')
const initialize = method(
  3,
  'Initialize',
  'int sharing, uint32_t flags, int64_t duration, int64_t period, void* format, void* session',
)
const getMixFormat = method(8, 'GetMixFormat', '_Out_ void** format')
const start = method(10, 'Start')
const stop = method(11, 'Stop')
const getService = method(14, 'GetService', 'void* what, _Out_ void** service')
const getBuffer = method(
  3,
  'GetBuffer',
  '_Out_ void** data, _Out_ uint32_t* frames, _Out_ uint32_t* flags, _Out_ uint64_t* position, _Out_ uint64_t* time',
)
const releaseBuffer = method(4, 'ReleaseBuffer', 'uint32_t frames')

function tryCall(object: Com, { place, type }: ReturnType<typeof method>, ...args: unknown[]): number {
  const table = koffi.decode(object, 'void*') as Com
  return koffi.call(koffi.decode(table, place * 8, 'void*'), type, object, ...args) as number
}

function call(object: Com, what: ReturnType<typeof method>, ...args: unknown[]) {
  const result = tryCall(object, what, ...args)
  if (result < 0) throw new Error(`${what.name} failed with 0x${(result >>> 0).toString(16)}`)
}

/** Calls a method whose last parameter takes the answer. */
function ask<T = Com>(object: Com, what: ReturnType<typeof method>, ...args: unknown[]): T {
  const answer: (T | null)[] = [null]
  call(object, what, ...args, answer)
  return answer[0] as T
}

/** Uses an object and gives it back. */
function using<T>(object: Com, use: (object: Com) => T): T {
  try {
    return use(object)
  } finally {
    tryCall(object, release)
  }
}

/** The first three parts of an interface's name are numbers, the rest are bytes. */
function guid(name: string) {
  const bytes = Buffer.from(name.replaceAll('-', ''), 'hex')
  bytes.subarray(0, 4).reverse()
  bytes.subarray(4, 6).reverse()
  bytes.subarray(6, 8).reverse()
  return bytes
}
const AUDIO_CLIENT = guid('1cb9ad4c-dbfa-4c32-b178-c2f568a703b2')
const CAPTURE_CLIENT = guid('c8adbd64-e71e-48a0-a4de-185c395cd317')
const DEVICE_NAME = Buffer.concat([guid('a45c254e-df1c-4efd-8020-67d146a850e0'), Buffer.of(14, 0, 0, 0)])

let devices: Com | undefined
function allDevices(): Com {
  if (devices) return devices
  const created: (Com | null)[] = [null]
  const kind = guid('bcde0395-e52f-467c-8e3d-c4579291692e')
  const result = createInstance(kind, null, ALL_CONTEXTS, guid('a95664d2-9614-4f35-a746-de8db63617e6'), created)
  if (result !== 0 || !created[0]) throw new Error('Windows offers no sound devices')
  return (devices = created[0])
}

function idOf(device: Com) {
  const id = ask(device, getId)
  const text = koffi.decode(id, 'char16_t', -1) as string
  free(id)
  return text
}

function nameOf(device: Com) {
  return using(ask(device, openProperties, READ), (properties) => {
    const value = Buffer.alloc(VALUE_BYTES)
    call(properties, getValue, DEVICE_NAME, value)
    const text = value.readBigUInt64LE(POINTER_AT)
    const name = text === 0n ? '' : (koffi.decode(text, 'char16_t', -1) as string)
    clearValue(value)
    return name
  })
}

/** Undefined where there is none. */
export function defaultDevice(direction: Direction): string | undefined {
  const device: (Com | null)[] = [null]
  const result = tryCall(allDevices(), getDefaultEndpoint, FLOWS[direction], 0, device)
  return result === 0 && device[0] ? using(device[0], idOf) : undefined
}

export function listDevices(direction: Direction): AudioDevice[] {
  const usual = defaultDevice(direction)
  return using(ask(allDevices(), enumEndpoints, FLOWS[direction], ACTIVE), (list) =>
    Array.from({ length: ask<number>(list, getCount) }, (_, index) =>
      using(ask(list, getItem, index), (device) => {
        const id = idOf(device)
        return { id, name: nameOf(device), isDefault: id === usual }
      }),
    ),
  )
}

interface DescribedFormat {
  format: SoundFormat
  /** As Windows has it. */
  description: Buffer
}

const usual: DescribedFormat = { format: USUAL_FORMAT, description: describeWave(USUAL_FORMAT) }

const readBytes = (from: Com, length: number) => Buffer.from(koffi.decode(from, 'uint8_t', length) as Uint8Array)

function ownFormatOf(client: Com): DescribedFormat {
  const told = ask(client, getMixFormat)
  const description = readBytes(told, descriptionBytes(readBytes(told, SHORT_DESCRIPTION_BYTES)))
  free(told)
  return { format: readWave(description), description }
}

/**
 * Microphones that gave only zeros when Windows converted their sound, with their own formats, which are used instead.
 */
const ownFormats = new Map<string, DescribedFormat>()

/** Hears a microphone, or what an output plays. */
export function openStream(direction: Direction, id: string): SoundStream {
  const client = using(ask(allDevices(), getDevice, id), (device) =>
    ask(device, activate, AUDIO_CLIENT, ALL_CONTEXTS, null),
  )
  const own = ownFormats.get(id)
  const { format, description } = own ?? usual
  const frameBytes = frameBytesOf(format)
  let silentMs = 0
  let sound: Com
  try {
    const flags = (own ? 0 : CONVERTED) + (direction === 'output' ? LOOPBACK : 0)
    call(client, initialize, SHARED, flags, BUFFER_TICKS, 0, description, null)
    sound = ask(client, getService, CAPTURE_CLIENT)
    call(client, start)
  } catch (error) {
    tryCall(client, release)
    throw error
  }

  const lengthMs = (pcm: Buffer) => (pcm.length / frameBytes / format.rate) * 1000

  /** Undefined after the last one; without a time where the device tells none that can be true. */
  function readPacket(): { pcm: Buffer; atMs: number | undefined } | undefined {
    const [data, frames, flags, position, time] = [[null], [0], [0], [0n], [0n]]
    call(sound, getBuffer, data, frames, flags, position, time)
    const count = frames[0] ?? 0
    if (count === 0) return undefined
    const bytes = count * frameBytes
    const has = (flag: number) => ((flags[0] ?? 0) & flag) !== 0
    const pcm = has(IS_SILENT) || !data[0] ? Buffer.alloc(bytes) : readBytes(data[0], bytes)
    call(sound, releaseBuffer, count)
    // The device counts on the clock that never jumps, as `hrtime` does.
    const ageMs = Number(process.hrtime.bigint() / 100n - BigInt(time[0] ?? 0n)) / TICKS_PER_MS
    const isTrue = !has(HAS_NO_TIME) && ageMs >= 0 && ageMs < OLDEST_MS
    return { pcm, atMs: isTrue ? Date.now() - ageMs : undefined }
  }

  /**
   * With some headsets, Windows converts all sound to silence. Notes that, so that the next stream uses the headset's
   * own format.
   */
  function noteSilence(pcm: Buffer) {
    silentMs = pcm.every((value) => value === 0) ? silentMs + lengthMs(pcm) : -Infinity
    if (silentMs < SILENT_AFTER_MS) return
    ownFormats.set(id, ownFormatOf(client))
    throw new Error('it gives only zeros, and is tried in its own format')
  }

  return {
    format,
    read() {
      const packets: ReturnType<typeof readPacket>[] = []
      for (let packet = readPacket(); packet; packet = readPacket()) packets.push(packet)
      const heard: HeardSound[] = []
      let endMs = Date.now()
      for (const packet of packets.toReversed()) {
        if (!packet) continue
        const atMs = packet.atMs ?? endMs - lengthMs(packet.pcm)
        heard.unshift({ atMs, pcm: packet.pcm })
        endMs = atMs
      }
      if (direction === 'input' && !own) for (const { pcm } of heard) noteSilence(pcm)
      return heard
    },
    close() {
      tryCall(client, stop)
      tryCall(sound, release)
      tryCall(client, release)
    },
  }
}
