/*
 * Turns the sound of a clip into 240 peaks between 0 and 1. The media tool writes the first sound
 * track as raw mono samples into a temporary file, which is then read in chunks, so a long clip
 * doesn't have to fit into memory. Results are kept as promises, so calls for the same file share
 * one run, even while it is going on.
 */
import { randomUUID } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { mkdir, rm, stat } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { argList } from '../tool/arg-list.ts'
import { runJob } from '../tool/run-ffmpeg.ts'

const BUCKETS = 240
const SAMPLE_RATE = 2000
const MIN_TIMEOUT_MS = 15_000

export interface Waveforms {
  /** 240 peaks from 0 to 1; none for a clip whose sound cannot be read. */
  extractWaveform(ffmpegPath: string, clipPath: string, durationSec: number): Promise<readonly number[]>
}

/** Draws the sound of clips, each version of a file once. */
export function createWaveforms({ workFolder }: { workFolder: string }): Waveforms {
  const known = new Map<string, Promise<readonly number[]>>()

  async function extract(ffmpegPath: string, clipPath: string, durationSec: number) {
    // The random part keeps runs for clips of the same name apart.
    const output = join(workFolder, `${basename(clipPath)}.${randomUUID()}.waveform.pcm`)
    try {
      await mkdir(workFolder, { recursive: true })
      // `s16le` means two bytes for each sample, which `readPeaks` relies on.
      const args = argList`-v error -i ${clipPath} -map 0:a:0? -ac 1 -ar ${SAMPLE_RATE} -f s16le -y ${output}`
      const timeoutMs = Math.max(MIN_TIMEOUT_MS, durationSec * 1000)
      await runJob(ffmpegPath, { args, timeoutMs, label: 'waveform' })
      return await readPeaks(output)
    } finally {
      await rm(output, { force: true })
    }
  }

  return {
    async extractWaveform(ffmpegPath, clipPath, durationSec) {
      const file = await stat(clipPath).catch(() => undefined)
      if (!file) return []
      // Size and time of change are part of the key, so a file that was rewritten is drawn again.
      const key = `${clipPath}|${file.size}|${file.mtimeMs}`
      const running = known.get(key) ?? extract(ffmpegPath, clipPath, durationSec)
      known.set(key, running)
      try {
        return await running
      } catch (error) {
        // A failure is not remembered; the next call tries again.
        known.delete(key)
        console.warn('[captions] could not extract a waveform', error)
        return []
      }
    },
  }
}

async function readPeaks(pcmFile: string) {
  // This can be a fraction: 8000 samples make buckets of 33.3, and sample 7999 falls into bucket
  // 239.
  const bucketSize = (await stat(pcmFile)).size / 2 / BUCKETS
  const peaks = Array.from({ length: BUCKETS }, () => 0)
  let index = 0
  let odd: Buffer = Buffer.alloc(0)
  for await (const chunk of createReadStream(pcmFile) as AsyncIterable<Buffer>) {
    // A chunk may end in the middle of a sample, so its last byte waits for the next chunk.
    const bytes = Buffer.concat([odd, chunk])
    const whole = bytes.length - (bytes.length % 2)
    for (let position = 0; position < whole; position += 2, index++) {
      const bucket = Math.min(BUCKETS - 1, Math.floor(index / bucketSize))
      peaks[bucket] = Math.max(peaks[bucket] ?? 0, Math.abs(bytes.readInt16LE(position)))
    }
    odd = bytes.subarray(whole)
  }
  const loudest = Math.max(...peaks)
  // Silence stays at zero, as dividing by a peak of 0 would give NaN.
  return loudest === 0 ? peaks : peaks.map((peak) => Math.round((peak / loudest) * 1000) / 1000)
}
