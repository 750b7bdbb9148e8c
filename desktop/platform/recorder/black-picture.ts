import { once } from 'node:events'
import { pipeline } from 'node:stream/promises'
import { argList } from '../../media/tool/arg-list.ts'
import { startProcess } from '../../processes/start-process.ts'
import type { PictureCut } from './picture-ring.ts'

const LOOK_TIMEOUT_MS = 8_000
const SIZE = { width: 64, height: 36 }
/** Of 255: encoders are not quite exact. */
const BLACK = 4
/** The pointer, which Windows draws also where it sees nothing else. */
const MOST_BRIGHT_PART = 0.005

/** Whether a piece of a recording shows nothing but black. */
export async function isBlack(ffmpegPath: string, { parts, release }: PictureCut): Promise<boolean> {
  const signal = AbortSignal.timeout(LOOK_TIMEOUT_MS)
  const tool = startProcess(ffmpegPath, [
    ...argList`-v error -skip_frame nokey -f mpegts -i pipe:0 -r 1`,
    ...argList`-vf scale=${SIZE.width}:${SIZE.height}:flags=area,format=gray -f rawvideo pipe:1`,
  ])
  try {
    const shown: Buffer[] = []
    tool.stdout.on('data', (data: Buffer) => shown.push(data))
    await Promise.all([once(tool, 'close', { signal }), pipeline(parts, tool.stdin, { signal })])
    const points = Buffer.concat(shown)
    const bright = points.reduce((count, value) => count + Number(value > BLACK), 0)
    return points.length > 0 && bright < points.length * MOST_BRIGHT_PART
  } finally {
    tool.kill('SIGKILL')
    release()
  }
}
