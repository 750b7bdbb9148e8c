import { decode, load, struct } from 'koffi'
import { FRAME_BYTES, SOUND_RATE, USUAL_FORMAT } from './even-sound.ts'
import type { SoundStream } from './sound-system.ts'

/**
 * Records from the sound server. Its library works only during a read, so that it doesn't wake up the processor in
 * between.
 */

type Pointer = bigint

const NO_AUTOSPAWN = 1
const CONTEXT_READY = 4
const STREAM_READY = 2
/** The server keeps telling when its sounds are heard, and hands them over in pieces of the size that is asked for. */
const TIMED = 0x8 | 0x2000
const PIECE_BYTES = (SOUND_RATE / 20) * FRAME_BYTES

/** The server's own names for whichever output the player hears, and whichever microphone hears the player. */
export const HEARD_OUTPUT = '@DEFAULT_MONITOR@'
export const HEARING_MICROPHONE = '@DEFAULT_SOURCE@'
const FOLLOW_DEVICE_MS = 1_000

const format = Buffer.alloc(12)
format.writeUInt32LE(3, 0) // whole numbers of 16 bits
format.writeUInt32LE(SOUND_RATE, 4)
format.writeUInt8(2, 8) // channels

const buffering = Buffer.alloc(20, 0xff) // whatever the server likes
buffering.writeUInt32LE(PIECE_BYTES, 16)

/** In microseconds, where nothing else is said. */
const Timing = struct({
  seconds: 'int64_t',
  microseconds: 'int64_t',
  isSameClock: 'int',
  outputDelay: 'uint64_t',
  inputDelay: 'uint64_t',
  transport: 'uint64_t',
  isPlaying: 'int',
  isDoubtful: 'int',
  takenBytes: 'int64_t',
})
type TimingRecord = Record<'seconds' | 'microseconds' | 'outputDelay' | 'inputDelay' | 'takenBytes', number | bigint>

const lengthMs = (bytes: number) => (bytes / FRAME_BYTES / SOUND_RATE) * 1000

function loadPulse() {
  const library = load('libpulse.so.0')
  return {
    newLoop: library.func('void* pa_mainloop_new()'),
    loopInterface: library.func('void* pa_mainloop_get_api(void* loop)'),
    turnLoop: library.func('int pa_mainloop_iterate(void* loop, int wait, void* result)'),
    freeLoop: library.func('void pa_mainloop_free(void* loop)'),
    newContext: library.func('void* pa_context_new(void* loopInterface, str name)'),
    connect: library.func('int pa_context_connect(void* context, str server, int flags, void* spawning)'),
    contextState: library.func('int pa_context_get_state(void* context)'),
    disconnect: library.func('void pa_context_disconnect(void* context)'),
    releaseContext: library.func('void pa_context_unref(void* context)'),
    newStream: library.func('void* pa_stream_new(void* context, str name, void* format, void* channels)'),
    record: library.func('int pa_stream_connect_record(void* stream, str device, void* buffering, int flags)'),
    indexOf: library.func('uint32_t pa_stream_get_index(void* stream)'),
    moveRecording: library.func(
      'void* pa_context_move_source_output_by_name(void* context, uint32_t index, str device, void* answer, void* data)',
    ),
    streamState: library.func('int pa_stream_get_state(void* stream)'),
    peek: library.func('int pa_stream_peek(void* stream, _Out_ void** data, _Out_ size_t* bytes)'),
    drop: library.func('int pa_stream_drop(void* stream)'),
    timing: library.func('void* pa_stream_get_timing_info(void* stream)'),
    askTiming: library.func('void* pa_stream_update_timing_info(void* stream, void* answer, void* data)'),
    releaseQuestion: library.func('void pa_operation_unref(void* question)'),
    releaseStream: library.func('void pa_stream_unref(void* stream)'),
  }
}
let loaded: ReturnType<typeof loadPulse> | undefined

export function openStream(device: string): SoundStream {
  const pulse = (loaded ??= loadPulse())
  const loop = pulse.newLoop() as Pointer
  const context = pulse.newContext(pulse.loopInterface(loop), 'Kestova') as Pointer
  let stream: Pointer | undefined
  let readBytes = 0
  let followedAtMs = performance.now()
  pulse.connect(context, null, NO_AUTOSPAWN, null)

  /** It takes a few turns until both are there. */
  function findStream() {
    while (pulse.turnLoop(loop, 0, null) > 0);
    const contextState = pulse.contextState(context) as number
    if (contextState === 0 || contextState > CONTEXT_READY) throw new Error('the sound server does not answer')
    if (contextState < CONTEXT_READY) return undefined
    if (!stream) {
      stream = pulse.newStream(context, 'Replay buffer', format, null) as Pointer
      pulse.record(stream, device, buffering, TIMED)
    }
    const streamState = pulse.streamState(stream) as number
    if (streamState === 0 || streamState > STREAM_READY) throw new Error('the sound server does not have it')
    return streamState === STREAM_READY ? stream : undefined
  }

  /** The player may put on a headset in the middle of a game. */
  function followDevice(recording: Pointer) {
    const isFollowed = device === HEARD_OUTPUT || device === HEARING_MICROPHONE
    if (!isFollowed || performance.now() - followedAtMs < FOLLOW_DEVICE_MS) return
    followedAtMs = performance.now()
    pulse.releaseQuestion(pulse.moveRecording(context, pulse.indexOf(recording), device, null, null))
  }

  /** The time of the next sound to be read. The server only tells that of the newest one. */
  function nextTime(from: Pointer) {
    const told = pulse.timing(from) as Pointer | null
    if (!told) return undefined
    const { seconds, microseconds, outputDelay, inputDelay, takenBytes } = decode(told, Timing) as TimingRecord
    const takenAtMs = Number(seconds) * 1000 + (Number(microseconds) + Number(outputDelay) - Number(inputDelay)) / 1000
    return takenAtMs - lengthMs(Number(takenBytes) - readBytes)
  }

  function readPiece(from: Pointer) {
    const [data, bytes] = [[null], [0]]
    pulse.peek(from, data, bytes)
    const length = Number(bytes[0])
    if (length === 0) return undefined
    const piece = data[0] ? Buffer.from(decode(data[0], 'uint8_t', length) as Uint8Array) : Buffer.alloc(length)
    pulse.drop(from)
    return piece
  }

  return {
    format: USUAL_FORMAT,
    read() {
      const from = findStream()
      if (!from) return []
      followDevice(from)
      const atMs = nextTime(from)
      const pieces: Buffer[] = []
      for (let piece = readPiece(from); piece; piece = readPiece(from)) pieces.push(piece)
      const pcm = Buffer.concat(pieces)
      if (pcm.length === 0) {
        // Asks for the present time. The server's regular reports may be from before the pause.
        pulse.releaseQuestion(pulse.askTiming(from, null, null))
        return []
      }
      readBytes += pcm.length
      return [{ atMs: atMs ?? Date.now() - lengthMs(pcm.length), pcm }]
    },
    close() {
      if (stream) pulse.releaseStream(stream)
      pulse.disconnect(context)
      pulse.releaseContext(context)
      pulse.freeLoop(loop)
    },
  }
}
