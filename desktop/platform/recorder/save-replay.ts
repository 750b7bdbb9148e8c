import { rename, rm } from 'node:fs/promises'
import { once } from 'node:events'
import { pipeline } from 'node:stream/promises'
import { readMp4Duration } from '../../media/clips/mp4-boxes.ts'
import { argList } from '../../media/tool/arg-list.ts'
import { startProcess } from '../../processes/start-process.ts'
import type { Replay } from '../game-platform.ts'
import type { RunningCapture } from './capture.ts'
import { TICKS_PER_MS } from './transport-stream.ts'

interface SaveOptions {
  ffmpegPath: string
  capture: RunningCapture
  /** Wall-clock time from which on the file shows what was recorded. */
  startMs: number
  output: string
}

/** Puts what was recorded into an MP4 file, without encoding it again. */
export async function saveReplay({ ffmpegPath, capture, startMs, output }: SaveOptions): Promise<Replay> {
  const cut = capture.cut(startMs)
  if (!cut) throw new Error('nothing was recorded in that time')
  const unfinished = `${output}.part`
  const start = (cut.startTicks / TICKS_PER_MS / 1000).toFixed(6)
  const tool = startProcess(ffmpegPath, [
    ...argList`-v error -y -copyts -f mpegts -i pipe:0 -map 0 -c copy`,
    // Pictures before time zero stay in the file, which a clip needs to begin between two keyframes, but aren't shown.
    ...argList`-avoid_negative_ts disabled -output_ts_offset -${start} -movflags +faststart -f mp4 ${unfinished}`,
  ])
  let complaint = ''
  tool.stderr.setEncoding('utf8').on('data', (text: string) => (complaint = text.trim()))
  const ended = once(tool, 'close') as Promise<[code: number | null]>
  try {
    const [[code]] = await Promise.all([ended, pipeline(cut.parts, tool.stdin)])
    if (code !== 0) throw new Error(complaint || `the media tool ended with ${code}`)
    const seconds = await readMp4Duration(unfinished)
    if (!seconds) throw new Error('the clip came out empty')
    await rename(unfinished, output)
    return { filePath: output, duration: Math.round(seconds * 1000), startTimeEpoch: Math.round(cut.startTimeEpoch) }
  } catch (error) {
    tool.kill()
    await rm(unfinished, { force: true })
    throw error
  }
}
