import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { argList } from '../../media/tool/arg-list.ts'
import { findMediaTool } from '../../media/tool/media-tool.ts'

const FRAMES_PER_SEC = 10
const FRAME_BYTES = 160 * 90

export interface RecordingFile {
  readonly path: string
  /** Writes on until the file holds that much. */
  growTo(lengthMs: number): void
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
      ...argList`-f lavfi -i sine=f=440:r=48000 -shortest -c:a aac`,
      ...argList`-c:v libx264 -preset ultrafast -tune zerolatency -g 10 -pix_fmt yuv420p`,
      ...argList`-flush_packets 1 -cluster_time_limit 200 -f matroska ${path}`,
    ],
    { stdio: ['pipe', 'ignore', 'inherit'] },
  )
  const ended = once(writer, 'exit')
  writer.stdin.on('error', () => undefined) // it was made to crash
  let frames = 0

  return {
    path,
    growTo(lengthMs) {
      for (; frames < (lengthMs / 1000) * FRAMES_PER_SEC; frames++)
        writer.stdin.write(Buffer.alloc(FRAME_BYTES, frames % 256))
    },
    async close() {
      writer.stdin.end()
      await ended
    },
    crash: () => void writer.kill('SIGKILL'),
  }
}
