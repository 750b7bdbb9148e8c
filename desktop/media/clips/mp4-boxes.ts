import { open, type FileHandle } from 'node:fs/promises'

/** Where a box's content lies in its file. */
export interface Mp4Box {
  contentStart: number
  end: number
}

const LONG_HEADER_BYTES = 16
const MAX_DURATION_SEC = 86_400

/** Finds the first box of a type between two positions. Reads box headers alone; a damaged file ends the search. */
export async function findMp4Box(
  file: FileHandle,
  start: number,
  end: number,
  type: string,
): Promise<Mp4Box | undefined> {
  const header = Buffer.alloc(LONG_HEADER_BYTES)
  let position = start
  while (end - position >= 8) {
    const { bytesRead } = await file.read(header, 0, Math.min(LONG_HEADER_BYTES, end - position), position)
    if (bytesRead < 8) return undefined
    let size = header.readUInt32BE(0)
    let headerBytes = 8
    if (size === 1) {
      if (bytesRead < LONG_HEADER_BYTES) return undefined
      size = Number(header.readBigUInt64BE(8))
      headerBytes = LONG_HEADER_BYTES
    } else if (size === 0) size = end - position
    if (size < headerBytes) return undefined
    if (header.toString('latin1', 4, 8) === type)
      return { contentStart: position + headerBytes, end: Math.min(position + size, end) }
    position += size
  }
  return undefined
}

/** A clip's length in seconds from its movie header; nothing when it has none that makes sense. */
export async function readMp4Duration(path: string): Promise<number | undefined> {
  let file: FileHandle | undefined
  try {
    file = await open(path)
    const movie = await findMp4Box(file, 0, (await file.stat()).size, 'moov')
    const header = movie && (await findMp4Box(file, movie.contentStart, movie.end, 'mvhd'))
    if (!header) return undefined
    const content = Buffer.alloc(32)
    const length = Math.min(content.length, header.end - header.contentStart)
    const { bytesRead } = await file.read(content, 0, length, header.contentStart)
    return parseMovieHeader(content.subarray(0, bytesRead))
  } catch {
    return undefined // the caller lists the clip without a length
  } finally {
    await file?.close()
  }
}

function parseMovieHeader(content: Buffer) {
  const isLong = content[0] === 1
  if (content.length < (isLong ? 32 : 20)) return undefined
  const timeScale = content.readUInt32BE(isLong ? 20 : 12)
  const duration = isLong ? Number(content.readBigUInt64BE(24)) : content.readUInt32BE(16)
  const sec = duration / timeScale
  return sec > 0 && sec <= MAX_DURATION_SEC ? sec : undefined
}
