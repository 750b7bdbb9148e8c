import { readFilm, type FilmBytes } from './film-bytes.ts'
import { findMp4Box, type Mp4Box } from './mp4-boxes.ts'

async function findInside(film: FilmBytes, box: Mp4Box | undefined, ...path: string[]) {
  let found = box
  for (const type of path) found = found && (await findMp4Box(film, found.contentStart, found.end, type))
  return found
}

/** The first numbers of a box; what its file does not have reads as 0. */
async function numbersOf(film: FilmBytes, box: Mp4Box | undefined, count: number) {
  const content = Buffer.alloc(count * 4)
  if (box) (await film.at(box.contentStart, Math.min(content.length, box.end - box.contentStart))).copy(content)
  return Array.from({ length: count }, (_, index) => content.readUInt32BE(index * 4))
}

const ORDINARY_PICTURE = Buffer.from('avc1').readUInt32BE()

async function frameSecOf(film: FilmBytes, track: Mp4Box) {
  const tables = await findInside(film, track, 'mdia', 'minf', 'stbl')
  const [, , , codec] = await numbersOf(film, await findInside(film, tables, 'stsd'), 4)
  if (codec !== ORDINARY_PICTURE) return undefined
  const [version, , , perSec = 0] = await numbersOf(film, await findInside(film, track, 'mdia', 'mdhd'), 4)
  const [, lengths, , ticks = 0] = await numbersOf(film, await findInside(film, tables, 'stts'), 4)
  const [, edits = 0, , skipped = 0] = await numbersOf(film, await findInside(film, track, 'edts', 'elst'), 4)
  const isSteady = version === 0 && lengths === 1 && edits <= 1 && skipped % ticks === 0
  return isSteady && perSec > 0 ? ticks / perSec : undefined
}

/**
 * How long every frame of an ordinary clip lasts, counted from its start. Nothing for clips of changing rates, and for
 * all that only the media tool knows its way about in.
 */
export const readFrameSec = (path: string): Promise<number | undefined> =>
  readFilm(path, async (film) => {
    const movie = await findMp4Box(film, 0, film.size, 'moov')
    if (!movie) return undefined
    let track = await findInside(film, movie, 'trak')
    while (track) {
      const frameSec = await frameSecOf(film, track)
      if (frameSec) return frameSec
      track = await findMp4Box(film, track.end, movie.end, 'trak')
    }
    return undefined
  })
