import { createStreamReader } from './transport-stream.ts'

/** The last seconds of what was heard, as a transport stream. It is small enough for the memory. */
export interface SoundRing {
  /** Another tool goes on with the same recording. */
  beginStream(): void
  write(chunk: Buffer): void
  /** Up to where there is sound; undefined before the first. */
  readonly endMs: number | undefined
  /** Empty when nothing was heard then. */
  cut(startMs: number, endMs: number): Buffer
  /** Changes how much is kept. */
  keep(ms: number): void
}

/** How much sound the encoder puts into one packet. */
const PIECE_MS = (1024 / 48_000) * 1000

export function createSoundRing({ keepMs: firstKeepMs }: { keepMs: number }): SoundRing {
  let keepMs = firstKeepMs
  const stream = createStreamReader()
  const pieces: { ms: number; chunks: Buffer[] }[] = []
  const endMs = () => {
    const last = pieces.at(-1)
    return last && last.ms + PIECE_MS
  }

  function dropOld() {
    const oldestMs = (endMs() ?? 0) - keepMs
    while (pieces[0] && pieces[0].ms < oldestMs) pieces.shift()
  }

  return {
    beginStream: stream.restart,
    write(chunk) {
      const { data, starts } = stream.read(chunk)
      pieces.at(-1)?.chunks.push(data.subarray(0, starts[0]?.offset))
      for (const [index, { offset, ms, isTable }] of starts.entries())
        if (!isTable) pieces.push({ ms, chunks: [data.subarray(offset, starts[index + 1]?.offset)] })
      dropOld()
    },
    get endMs() {
      return endMs()
    },
    cut(fromMs, untilMs) {
      const heard = pieces.filter(({ ms }) => ms > fromMs - PIECE_MS && ms < untilMs)
      return Buffer.concat(heard.length > 0 ? [stream.tables, ...heard.flatMap(({ chunks }) => chunks)] : [])
    },
    keep: (ms) => void (keepMs = ms),
  }
}
