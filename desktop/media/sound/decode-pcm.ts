/*
 * Has ffmpeg write raw 16-bit samples to its standard output and scales them to floats, so -32,768
 * becomes -1. The input arguments come from the caller.
 */
import { argList } from '../tool/arg-list.ts'
import { runFfmpeg } from '../tool/run-ffmpeg.ts'

const TIMEOUT_MS = 60_000

/** Decodes sound to one channel of samples from -1 to 1. */
export async function decodeMonoPcm(
  ffmpegPath: string,
  inputArgs: readonly string[],
  { sampleRate, maxSeconds }: { sampleRate: number; maxSeconds: number },
): Promise<Float32Array> {
  if (!(sampleRate > 0 && maxSeconds > 0 && Number.isFinite(sampleRate * maxSeconds)))
    throw new RangeError('decodeMonoPcm needs a positive sample rate and length')
  const args = [...inputArgs, ...argList`-vn -ac 1 -ar ${sampleRate} -f s16le -t ${maxSeconds} pipe:1`]
  // Two bytes per sample, with a second to spare: 10 s at 16,000 Hz allow 352,000 bytes.
  const maxBytes = Math.ceil((maxSeconds + 1) * sampleRate) * 2
  const { stdout } = await runFfmpeg(ffmpegPath, args, TIMEOUT_MS, 'pcm-decode', { maxBytes })
  // The copy starts at offset 0 of its own buffer, and an odd last byte is dropped because
  // `Int16Array` rejects it.
  const wholeSamples = Uint8Array.from(stdout.subarray(0, stdout.length - (stdout.length % 2)))
  return new Float32Array(new Int16Array(wholeSamples.buffer)).map((sample) => sample / 32_768)
}
