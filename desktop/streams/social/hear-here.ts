import { argList } from '../../media/tool/arg-list.ts'
import { runFfmpegStreaming } from '../../media/tool/run-ffmpeg.ts'
import { readingTimeoutMs, SAMPLE_RATE, streamStarted, type Hear } from './hearing.ts'
import { createLoudnessReader, LOUDNESS_GRAPH, type LoudnessFrame } from './loudness.ts'
import type { SoundScores, SoundWindow } from './sound-scores.ts'

/** 0.975 s, which is what the classifier listens to at a time. */
const WINDOW_SAMPLES = 15_600
const HOP_SAMPLES = 7680
const SAMPLE_BYTES = 4

const GRAPH = `[0:a:0]asplit=2[l][p];${LOUDNESS_GRAPH};[p]aresample=${SAMPLE_RATE},aformat=sample_fmts=flt:channel_layouts=mono[pcm]`

/** Cuts a stream of samples into windows that overlap. */
async function* windowsOf(sound: AsyncIterable<Buffer>) {
  let waiting = Buffer.alloc(0)
  let passed = 0
  for await (const chunk of sound) {
    waiting = Buffer.concat([waiting, chunk])
    let from = 0
    for (; from + WINDOW_SAMPLES * SAMPLE_BYTES <= waiting.length; from += HOP_SAMPLES * SAMPLE_BYTES) {
      const bytes = Uint8Array.from(waiting.subarray(from, from + WINDOW_SAMPLES * SAMPLE_BYTES))
      yield { startSec: (passed + from) / SAMPLE_BYTES / SAMPLE_RATE, samples: new Float32Array(bytes.buffer) }
    }
    passed += from
    waiting = waiting.subarray(from)
  }
}

/** Listens to files on this machine, as long as nothing is streamed. */
export function hearHere(options: {
  ffmpegPath: string
  classify: (samples: Float32Array) => Promise<SoundScores>
  isStreaming: () => boolean
}): Hear {
  const { ffmpegPath, classify, isStreaming } = options

  return async (file, signal, onProgress) => {
    const frames: LoudnessFrame[] = []
    const windows: SoundWindow[] = []
    const readLoudness = createLoudnessReader(file.startMs)
    await runFfmpegStreaming(
      ffmpegPath,
      argList`-hide_banner -nostats -i ${file.path} -filter_complex ${GRAPH} -map [pcm] -f f32le pipe:1`,
      readingTimeoutMs(file),
      'social scan',
      async (sound) => {
        for await (const { startSec, samples } of windowsOf(sound)) {
          if (isStreaming()) throw streamStarted()
          const offsetMs = file.startMs + Math.round(startSec * 1000)
          windows.push({ offsetMs, durationMs: 975, scores: await classify(samples) })
          onProgress(startSec / Math.max(1, file.durationSec))
        }
      },
      (line) => {
        const frame = readLoudness(line)
        if (frame) frames.push(frame)
      },
      signal,
    )
    return { frames, windows }
  }
}
