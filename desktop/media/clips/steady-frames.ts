import { readFilm, type FilmBytes } from './film-bytes.ts'
import { findInMp4Box, tracksOf, type Mp4Box } from './mp4-boxes.ts'

/** The first numbers of a box; what its file does not have reads as 0. */
async function numbersOf(film: FilmBytes, box: Mp4Box | undefined, count: number) {
  const content = Buffer.alloc(count * 4)
  if (box) (await film.at(box.contentStart, Math.min(content.length, box.end - box.contentStart))).copy(content)
  return Array.from({ length: count }, (_, index) => content.readUInt32BE(index * 4))
}

const ORDINARY_PICTURE = Buffer.from('avc1').readUInt32BE()

async function frameSecOf(film: FilmBytes, track: Mp4Box) {
  const tables = await findInMp4Box(film, track, 'mdia', 'minf', 'stbl')
  const [, , , codec] = await numbersOf(film, await findInMp4Box(film, tables, 'stsd'), 4)
  if (codec !== ORDINARY_PICTURE) return undefined
  const [version, , , perSec = 0] = await numbersOf(film, await findInMp4Box(film, track, 'mdia', 'mdhd'), 4)
  const [, lengths, , ticks = 0] = await numbersOf(film, await findInMp4Box(film, tables, 'stts'), 4)
  const [, edits = 0, , skipped = 0] = await numbersOf(film, await findInMp4Box(film, track, 'edts', 'elst'), 4)
  const isSteady = version === 0 && lengths === 1 && edits <= 1 && skipped % ticks === 0
  return isSteady && perSec > 0 ? ticks / perSec : undefined
}

/**
 * How long every frame of a clip lasts, counted from its start. Nothing for clips of changing rates, and for all that
 * only the media tool knows its way about in.
 */
export const readSteadyFrameSec = (path: string): Promise<number | undefined> =>
  readFilm(path, async (film) => {
    for await (const track of tracksOf(film)) {
      const frameSec = await frameSecOf(film, track)
      if (frameSec) return frameSec
    }
    return undefined
  })
