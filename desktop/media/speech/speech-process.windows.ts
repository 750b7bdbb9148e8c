// Runs as a process of its own: the speech tool where none can be made from its source. It takes the usual one's
// arguments, and writes and logs what that would, with the same engine.
import { readFile, writeFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { readWav } from './wav-file.ts'

interface Engine {
  WhisperContext: new (options: { filePath: string; useFlashAttn: boolean; useGpu: boolean }) => {
    transcribeData(sound: ArrayBuffer, options: EngineOptions): { promise: Promise<Heard> }
  }
  WhisperVadContext: new (options: { filePath: string; nThreads: number }) => {
    /** In hundredths of a second. */
    detectSpeechData(sound: ArrayBuffer): Promise<{ t0: number; t1: number }[]>
  }
}

interface EngineOptions {
  language: string
  prompt: string
  maxThreads: number
  tokenTimestamps: boolean
  maxLen: number
  onProgress(percent: number): void
}

interface Heard {
  result: string
  /** In milliseconds. */
  segments: { text: string; t0: number; t1: number }[]
}

/** A word or a part of one, or a line of them, as the transcript has it. */
interface Piece {
  text: string
  offsets: { from: number; to: number }
}
type Line = Piece & { tokens: Piece[] }

const BYTES_PER_SEC = 16_000 * 2
/** What follows a stretch of speech before the next: some of the sound after it, then silence. */
const OVERLAP_SEC = 0.1
const SILENCE_SEC = 0.1
const PROGRESS_PAUSE_MS = 10

const useGpu = !process.argv.includes('-ng')
const engine = loadEngine()

/** The one for graphics cards loads only where a card's driver has brought Vulkan. */
function loadEngine() {
  const load = createRequire(import.meta.url)
  try {
    if (useGpu) return load('@fugood/node-whisper-win32-x64-vulkan') as Engine
  } catch {}
  return load('@fugood/node-whisper-win32-x64') as Engine
}

function argument(name: string): string {
  const place = process.argv.indexOf(name)
  return (place > 0 && process.argv[place + 1]) || ''
}
const maxThreads = Number(argument('-t'))
const maxLineChars = Number(argument('-ml'))

const bufferOf = (bytes: Buffer) => new Uint8Array(bytes).buffer
const bytesIn = (sec: number) => Math.round((sec * BYTES_PER_SEC) / 2) * 2

/** What the model is given, and when a stretch of speech ends in it. */
interface Speech {
  sound: Buffer
  endsMs: number[]
}

/** Leaves out what is not speech, and logs where the rest lay. */
async function keepSpeech(sound: Buffer, filePath: string): Promise<Speech> {
  const finder = new engine.WhisperVadContext({ filePath, nThreads: maxThreads })
  const stretches = await finder.detectSpeechData(bufferOf(sound))
  const endsMs: number[] = []
  let keptSec = 0
  const kept = stretches.flatMap(({ t0, t1 }, index) => {
    const [startSec, endSec] = [t0 / 100, t1 / 100]
    const times = [startSec, endSec, keptSec, keptSec + endSec - startSec].map((sec) => sec.toFixed(2))
    console.error(
      `vad_segment_info: orig_start: ${times[0]}, orig_end: ${times[1]}, vad_start: ${times[2]}, vad_end: ${times[3]}`,
    )
    endsMs.push(Math.round((keptSec + endSec - startSec) * 1000))
    if (index === stretches.length - 1) return [sound.subarray(bytesIn(startSec), bytesIn(endSec))]
    const stretch = sound.subarray(bytesIn(startSec), bytesIn(endSec + OVERLAP_SEC))
    keptSec += stretch.length / BYTES_PER_SEC + SILENCE_SEC
    return [stretch, Buffer.alloc(bytesIn(SILENCE_SEC))]
  })
  return { sound: Buffer.concat(kept), endsMs }
}

function logProgress(percent: number) {
  console.error(`progress = ${percent}%`)
  // A short pause, because of an error in the engine: it waits for ever if this returns just when it begins to wait.
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, PROGRESS_PAUSE_MS)
}

const isCut = (text: string) => text.includes('\uFFFD')

/**
 * The engine may cut a character in two between pieces. Only the full text has it whole, so the pieces are taken from
 * that.
 */
function piecesOf({ result, segments }: Heard): Piece[] {
  const pieces: Piece[] = []
  for (const { text, t0, t1 } of segments) {
    const last = pieces.at(-1)
    if (last && isCut(last.text) && isCut(text)) last.offsets.to = t1
    else if (text !== '') pieces.push({ text, offsets: { from: t0, to: t1 } })
  }
  let at = 0
  for (const [index, piece] of pieces.entries()) {
    const next = pieces[index + 1]
    if (isCut(piece.text)) piece.text = result.slice(at, next && result.indexOf(next.text, at + 1))
    at += piece.text.length
  }
  return pieces
}

/** A line ends with its sentence, before a pause, or at the last word that it has room for. */
function linesOf(pieces: readonly Piece[]): Line[] {
  const lines: Line[] = []
  for (const piece of pieces) {
    const { text, offsets } = piece
    const line = lines.at(-1)
    const isFull = line && /^\s/.test(text) && line.text.length + text.length > maxLineChars
    const hasEnded = line && (/[^.][.!?]$/.test(line.text) ? /^\s/.test(text) : /[。！？]$/.test(line.text))
    if (!line || isFull || hasEnded || line.offsets.to !== offsets.from) {
      lines.push({ text, offsets: { ...offsets }, tokens: [piece] })
    } else {
      line.text += text
      line.offsets.to = offsets.to
      line.tokens.push(piece)
    }
  }
  return lines
}

async function hear({ sound, endsMs }: Speech): Promise<Line[]> {
  if (sound.length === 0) return []
  const model = new engine.WhisperContext({ filePath: argument('-m'), useFlashAttn: true, useGpu })
  const { promise } = model.transcribeData(bufferOf(sound), {
    language: argument('-l'),
    prompt: argument('--prompt'),
    maxThreads,
    tokenTimestamps: true,
    maxLen: 1, // each word or part of one by itself, with its times
    onProgress: logProgress,
  })
  const lines = linesOf(piecesOf(await promise))
  // To the engine, each word lasts until the next one, also through what was left out between them.
  for (const { offsets } of lines.flatMap(({ tokens }) => tokens))
    offsets.to = Math.min(offsets.to, endsMs.find((end) => end > offsets.from) ?? Infinity)
  return lines
}

const sound = readWav(await readFile(argument('-f')))?.bytes
if (!sound) throw new Error('the recording is no plain sound')
const speechFinder = argument('-vm')
const transcription = await hear(speechFinder ? await keepSpeech(sound, speechFinder) : { sound, endsMs: [] })
await writeFile(`${argument('-of')}.json`, JSON.stringify({ transcription }))
