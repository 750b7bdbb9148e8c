import { spawn } from 'node:child_process'
import { once } from 'node:events'
import type { Writable } from 'node:stream'
import { argList } from '../../media/tool/arg-list.ts'
import { findMediaTool } from '../../media/tool/media-tool.ts'

const FRAMES_PER_SEC = 10
const FRAME_BYTES = 160 * 90
const [WHITE, DARK_SHADES] = [255, 100]
const SOUND_RATE = 48_000
const HALF_WAVE_BYTES = 100
const WAVE = Buffer.concat([Buffer.alloc(HALF_WAVE_BYTES, 0x10), Buffer.alloc(HALF_WAVE_BYTES, 0xf0)])
const FRAME_SOUND = Buffer.alloc((2 * SOUND_RATE) / FRAMES_PER_SEC, WAVE)

export interface RecordingFile {
  readonly path: string
  /** Writes on until the file holds that much. */
  growTo(lengthMs: number, isWhite?: boolean): void
  close(): Promise<void>
  /** Leaves the file as it is on disk at this moment, without its end. */
  crash(): void
}

/** A real MKV with picture and sound that grows on disk as it is written. */
export function createRecordingFile(path: string): RecordingFile {
  const tool = findMediaTool()
  if (!tool) throw new Error('recording needs ffmpeg')
  const writer = spawn(
    tool,
    [
      ...argList`-v error -y -f rawvideo -pix_fmt gray -s 160x90 -r ${FRAMES_PER_SEC} -i pipe:0`,
      // Sound that the tool makes by itself may run ahead of pictures that come in their own time.
      ...argList`-probesize 32 -analyzeduration 0 -f s16le -ar ${SOUND_RATE} -ac 1 -i pipe:3 -c:a aac`,
      ...argList`-c:v libx264 -preset ultrafast -tune zerolatency -g 10 -pix_fmt yuv420p`,
      ...argList`-flush_packets 1 -cluster_time_limit 200 -f matroska ${path}`,
    ],
    { stdio: ['pipe', 'ignore', 'inherit', 'pipe'] },
  )
  const ended = once(writer, 'exit')
  const [picture, sound] = [writer.stdio[0], writer.stdio[3]] as [Writable, Writable]
  for (const pipe of [picture, sound]) pipe.on('error', () => undefined) // it was made to crash
  let frames = 0

  return {
    path,
    growTo(lengthMs, isWhite = false) {
      for (; frames < (lengthMs / 1000) * FRAMES_PER_SEC; frames++) {
        picture.write(Buffer.alloc(FRAME_BYTES, isWhite ? WHITE : frames % DARK_SHADES))
        sound.write(FRAME_SOUND)
      }
    },
    async close() {
      picture.end()
      sound.end()
      await ended
    },
    crash: () => void writer.kill('SIGKILL'),
  }
}
