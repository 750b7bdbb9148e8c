import { open, type FileHandle } from 'node:fs/promises'

/** Reads parts of a film's file, to find something in it without reading all of it. */
export interface FilmBytes {
  readonly size: number
  /** Fewer where the file ends. */
  at(start: number, length: number): Promise<Buffer>
}

/** Reads at least this much at once, as the headers of a film are small and mostly side by side. */
const MIN_READ_BYTES = 2048
/** Real films need far fewer reads. A file that needs more is damaged or malicious, and counts as ending there. */
const MAX_READS = 16
const MAX_LOOKS = 500

export async function filmBytes(file: FileHandle): Promise<FilmBytes> {
  const { size } = await file.stat()
  let known = { start: 0, bytes: Buffer.alloc(0) }
  let reads = 0
  let looks = 0

  async function read(start: number, length: number) {
    reads += 1
    const { buffer, bytesRead } = await file.read(Buffer.allocUnsafe(length), 0, length, start)
    known = { start, bytes: buffer.subarray(0, bytesRead) }
  }

  return {
    size,
    async at(start, length) {
      const wanted = Math.max(0, Math.min(length, size - start))
      const isKnown = () => start >= known.start && start + wanted <= known.start + known.bytes.length
      looks += 1
      if (!isKnown() && reads < MAX_READS) await read(start, Math.max(wanted, MIN_READ_BYTES))
      if (!isKnown() || looks > MAX_LOOKS) return Buffer.alloc(0)
      return known.bytes.subarray(start - known.start, start - known.start + wanted)
    },
  }
}

/** Finds something in a film; nothing when the file cannot be read, or is damaged. */
export async function readFilm<T>(path: string, find: (film: FilmBytes) => Promise<T>): Promise<T | undefined> {
  let file: FileHandle | undefined
  try {
    file = await open(path)
    return await find(await filmBytes(file))
  } catch {
    return undefined
  } finally {
    await file?.close()
  }
}
