import { open, type FileHandle } from 'node:fs/promises'
import { findMp4Box, type Mp4Box } from './mp4-boxes.ts'

async function findInside(file: FileHandle, box: Mp4Box | undefined, ...path: string[]) {
  let found = box
  for (const type of path) found = found && (await findMp4Box(file, found.contentStart, found.end, type))
  return found
}

/** The first numbers of a box; what its file does not have reads as 0. */
async function numbersOf(file: FileHandle, box: Mp4Box | undefined, count: number) {
  const content = Buffer.alloc(count * 4)
  if (box) await file.read(content, 0, Math.min(content.length, box.end - box.contentStart), box.contentStart)
  return Array.from({ length: count }, (_, index) => content.readUInt32BE(index * 4))
}

const ORDINARY_PICTURE = Buffer.from('avc1').readUInt32BE()

async function frameSecOf(file: FileHandle, track: Mp4Box) {
  const tables = await findInside(file, track, 'mdia', 'minf', 'stbl')
  const [, , , codec] = await numbersOf(file, await findInside(file, tables, 'stsd'), 4)
  if (codec !== ORDINARY_PICTURE) return undefined
  const [version, , , perSec = 0] = await numbersOf(file, await findInside(file, track, 'mdia', 'mdhd'), 4)
  const [, lengths, , ticks = 0] = await numbersOf(file, await findInside(file, tables, 'stts'), 4)
  const [, edits = 0, , skipped = 0] = await numbersOf(file, await findInside(file, track, 'edts', 'elst'), 4)
  const isSteady = version === 0 && lengths === 1 && edits <= 1 && skipped % ticks === 0
  return isSteady && perSec > 0 ? ticks / perSec : undefined
}

/**
 * How long every frame of an ordinary clip lasts, counted from its start. Nothing for clips of changing rates, and for
 * all that only the media tool knows its way about in.
 */
export async function readFrameSec(path: string): Promise<number | undefined> {
  let file: FileHandle | undefined
  try {
    file = await open(path)
    const movie = await findMp4Box(file, 0, (await file.stat()).size, 'moov')
    if (!movie) return undefined
    let track = await findInside(file, movie, 'trak')
    while (track) {
      const frameSec = await frameSecOf(file, track)
      if (frameSec) return frameSec
      track = await findMp4Box(file, track.end, movie.end, 'trak')
    }
    return undefined
  } catch {
    return undefined // the media tool says what is wrong
  } finally {
    await file?.close()
  }
}
