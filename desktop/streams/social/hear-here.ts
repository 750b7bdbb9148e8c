/*
 * Has ffmpeg decode a file to raw mono float samples, cuts them into overlapping windows and
 * passes these to `classify` one at a time. Loudness frames are collected by `readSound` during
 * the same run. A stream that starts ends the work with a `Postponed`, and the windows gathered so
 * far are dropped.
 */
import { argList } from '../../media/tool/arg-list.ts'
import { SAMPLE_RATE, streamStarted, type Hear } from './hearing.ts'
import { readSound } from './read-sound.ts'
import type { SoundScores, SoundWindow } from './sound-scores.ts'

/** 0.975 s, which is what the classifier listens to at a time. */
const WINDOW_SAMPLES = 15_600
/**
 * At 16000 samples a second this is 0.48 s, so neighbouring windows share 0.495 s.
 */
const HOP_SAMPLES = 7680
const SAMPLE_BYTES = 4

/** Cuts a stream of samples into windows that overlap. */
async function* windowsOf(sound: AsyncIterable<Buffer>) {
  let waiting = Buffer.alloc(0)
  let passed = 0
  for await (const chunk of sound) {
    waiting = Buffer.concat([waiting, chunk])
    let from = 0
    for (; from + WINDOW_SAMPLES * SAMPLE_BYTES <= waiting.length; from += HOP_SAMPLES * SAMPLE_BYTES) {
      // The copy gives each window a buffer of its own that starts at byte 0; a `Float32Array`
      // over a chunk's shared buffer could be misaligned or cover foreign bytes.
      const bytes = Uint8Array.from(waiting.subarray(from, from + WINDOW_SAMPLES * SAMPLE_BYTES))
      yield { startSec: (passed + from) / SAMPLE_BYTES / SAMPLE_RATE, samples: new Float32Array(bytes.buffer) }
    }
    // Counts bytes, not samples: the second window starts at byte 30720, and 30720 / 4 / 16000 =
    // 0.48 s. A rest shorter than a window is kept for the next chunk, and dropped at the end.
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
    const windows: SoundWindow[] = []
    const frames = await readSound(ffmpegPath, file, {
      format: 'sample_fmts=flt:channel_layouts=mono',
      output: argList`-f f32le pipe:1`,
      async consume(sound) {
        for await (const { startSec, samples } of windowsOf(sound)) {
          if (isStreaming()) throw streamStarted()
          const offsetMs = file.startMs + Math.round(startSec * 1000)
          windows.push({ offsetMs, durationMs: 975, scores: await classify(samples) })
          onProgress(startSec / Math.max(1, file.durationSec))
        }
      },
      signal,
    })
    return { frames, windows }
  }
}
