import { execFile } from 'node:child_process'
import { once } from 'node:events'
import { rm, writeFile } from 'node:fs/promises'
import { basename, dirname } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { promisify } from 'node:util'
import { defined } from '../../../shared/defined.ts'
import { freePath } from '../../files/capture-names.ts'
import { makeFolder } from '../../files/folders.ts'
import { isDiskFull } from '../../files/free-bytes.ts'
import { discardFile, isLocked } from '../../files/move-file.ts'
import { markHevc } from '../../media/clips/hevc-mark.ts'
import { argList } from '../../media/tool/arg-list.ts'
import { startProcess } from '../../processes/start-process.ts'
import { JUST_STARTING, NOTHING_SEEN, type Replay } from '../game-platform.ts'
import type { RunningCapture } from './capture.ts'
import type { CaptureCut } from './tape.ts'
import { createStreamReader, TICKS_PER_MS } from './transport-stream.ts'
import { setTrueLength } from './true-length.ts'

/** With two inputs, the tool's usual short queue makes it wait most of the time. */
const streamInput = (source: string) => argList`-thread_queue_size 4096 -f mpegts -i ${source}`
/** A microphone that was switched on during the game has a track that begins late. The tool must read up to there. */
const wholeInput = argList`-probesize 200M -analyzeduration 1000M`

/** The tracks that have any sound. One that was added just now has none yet, and would break the file. */
function tracksIn(sound: Buffer) {
  const pieces = createStreamReader()
    .read(sound)
    .starts.filter(({ isTable }) => !isTable)
  return [...new Set(pieces.map(({ pid }) => pid))].toSorted((a, b) => a - b)
}

interface SaveOptions {
  ffmpegPath: string
  capture: RunningCapture
  pastMs: number
  endedAgoMs: number
  output: string
  /** The same where it can be written while the drive of `output` is away. */
  spare: string
}

/** As much as a media tool reads at once. Older ones lose the first pictures if they get less at the beginning. */
const PIECE_BYTES = 32 * 1024

async function* inLargePieces(parts: AsyncIterable<Buffer>) {
  let held: Buffer = Buffer.alloc(0)
  for await (const part of parts) {
    const piece = held.length > 0 ? Buffer.concat([held, part]) : part
    const isLarge = piece.length >= PIECE_BYTES
    if (isLarge) yield piece
    held = isLarge ? Buffer.alloc(0) : piece
  }
  yield held
}

/** A sound device that says nothing, or not yet on a busy machine, is no reason to lose the pictures. */
async function makeSilence(ffmpegPath: string, startSeconds: string, signal: AbortSignal) {
  const args = [
    ...argList`-v error -f lavfi -t 0.1 -i anullsrc=r=48000:cl=stereo -c:a aac`,
    ...argList`-muxdelay 0 -output_ts_offset ${startSeconds} -f mpegts pipe:1`,
  ]
  const { stdout } = await promisify(execFile)(ffmpegPath, args, { encoding: 'buffer', signal, windowsHide: true })
  return createStreamReader().read(stdout).data
}

/** After this time, the caller has given up. */
const SAVE_TIMEOUT_MS = 15_000

/** Puts what was recorded last into an MP4 file, without encoding it again. */
export async function saveReplay(options: SaveOptions): Promise<Replay> {
  const { ffmpegPath, capture, output } = options
  const cut = capture.cut(options.pastMs, options.endedAgoMs)
  if (!cut) throw new Error(capture.isStarting() ? JUST_STARTING : NOTHING_SEEN)
  const to = { ffmpegPath, output, signal: AbortSignal.timeout(SAVE_TIMEOUT_MS) }
  try {
    return await saveCut(cut, to)
  } catch (error) {
    // The folder may have been moved, or have left with its drive. The buffer still has the same seconds.
    const again = to.signal.aborted ? undefined : cut.again()
    if (!again) throw error
    console.warn('[recorder] a clip could not be written and is cut once more', error)
    return saveCut(again, { ...to, output: isDiskFull(error) ? output : options.spare })
  }
}

interface Target {
  ffmpegPath: string
  output: string
  signal: AbortSignal
}

async function saveCut(cut: CaptureCut, target: Target): Promise<Replay> {
  const { ffmpegPath, output, signal } = target
  // A new name, as a virus scanner may still hold the file of an earlier attempt.
  const file = freePath(dirname(output), basename(output))
  try {
    await makeFolder(dirname(file))
    await writeClip(ffmpegPath, cut, file, signal)
    const duration = await setTrueLength(file).catch((error: unknown) => {
      if (!isLocked(error)) throw error
      return undefined // another program lets nobody read the new file
    })
    await markHevc(file)
    const earlier = cut.earlier()
    if (!earlier) return { filePath: file, startTimeEpoch: Math.round(cut.startTimeEpoch), ...defined({ duration }) }
    await discardFile(file)
    return await saveCut(earlier, target)
  } catch (error) {
    cut.release()
    await rm(file, { force: true }).catch(() => {}) // the next start's sweep takes it
    throw error
  }
}

async function writeClip(ffmpegPath: string, cut: CaptureCut, file: string, signal: AbortSignal) {
  const sound = `${file}.sound`
  const start = (cut.startTicks / TICKS_PER_MS / 1000).toFixed(6)
  try {
    const heard = await cut.sound()
    const played = heard.length > 0 ? heard : await makeSilence(ffmpegPath, start, signal)
    await writeFile(sound, played, { signal })
    const args = [
      ...argList`-v error -y -copyts`,
      ...streamInput('pipe:0'),
      ...wholeInput,
      ...streamInput(sound),
      ...argList`-map 0 -c copy`,
      ...tracksIn(played).flatMap((track) => argList`-map 1:i:${track}`),
      // Pictures before time zero stay in the file, which a clip needs to begin between two keyframes, but aren't shown.
      ...argList`-avoid_negative_ts disabled -output_ts_offset -${start} -movflags +faststart -f mp4 ${file}`,
    ]
    await feedTool(startProcess(ffmpegPath, args), cut.parts, signal)
  } finally {
    cut.release()
    await discardFile(sound)
  }
}

async function feedTool(tool: ReturnType<typeof startProcess>, parts: CaptureCut['parts'], signal: AbortSignal) {
  try {
    let complaint = ''
    tool.stderr.setEncoding('utf8').on('data', (text: string) => (complaint = text.trim()))
    const ended = once(tool, 'close', { signal }) as Promise<[code: number | null]>
    const [[code]] = await Promise.all([ended, pipeline(inLargePieces(parts), tool.stdin, { signal })])
    if (code !== 0) throw new Error(complaint || `the media tool ended with ${code}`)
  } catch (error) {
    tool.kill('SIGKILL')
    throw error
  }
}
