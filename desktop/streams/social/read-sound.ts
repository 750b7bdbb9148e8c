import type { Readable } from 'node:stream'
import { argList } from '../../media/tool/arg-list.ts'
import { runStreamingJob } from '../../media/tool/run-ffmpeg.ts'
import { SAMPLE_RATE, type SoundFile } from './hearing.ts'
import { createLoudnessReader, LOUDNESS_GRAPH, type LoudnessFrame } from './loudness.ts'

/** Reading a file may take as long as playing it. */
const timeoutMs = ({ durationSec }: SoundFile) => Math.max(600_000, durationSec * 1000)

interface SoundUse {
  /** As ffmpeg's `aformat` has it. */
  format: string
  /** Ffmpeg's arguments for where the sound goes. */
  output: readonly string[]
  consume: (output: Readable) => Promise<unknown>
  onLoudness?: (frame: LoudnessFrame) => void
  signal: AbortSignal
}

/** Hands on the sound of a file for somebody to listen to, and answers how loud it is. */
export async function readSound(ffmpegPath: string, file: SoundFile, use: SoundUse): Promise<LoudnessFrame[]> {
  const frames: LoudnessFrame[] = []
  const readLoudness = createLoudnessReader(file.startMs)
  const graph = `[0:a:0]asplit=2[l][s];${LOUDNESS_GRAPH};[s]aresample=${SAMPLE_RATE},aformat=${use.format}[sound]`
  const job = {
    args: [...argList`-hide_banner -nostats -y -i ${file.path} -filter_complex ${graph} -map [sound]`, ...use.output],
    timeoutMs: timeoutMs(file),
    label: 'social scan',
    consume: use.consume,
    onStderrLine(line: string) {
      const frame = readLoudness(line)
      if (!frame) return
      frames.push(frame)
      use.onLoudness?.(frame)
    },
  }
  await runStreamingJob(ffmpegPath, job, use.signal)
  return frames
}
