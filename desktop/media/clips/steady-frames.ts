import { readFilm, type FilmBytes } from './film-bytes.ts'
import { findInMp4Box, tracksOf, type Mp4Box } from './mp4-boxes.ts'

/** The first numbers of a box; what its file does not have reads as 0. */
async function numbersOf(film: FilmBytes, box: Mp4Box | undefined, count: number) {
  const content = Buffer.alloc(count * 4)
  if (box) (await film.at(box.contentStart, Math.min(content.length, box.end - box.contentStart))).copy(content)
  return Array.from({ length: count }, (_, index) => content.readUInt32BE(index * 4))
}

const ORDINARY_PICTURE = Buffer.from('avc1').readUInt32BE()
/** One, as it stands first in the matrix of a picture that is shown as it lies in its file. */
const UPRIGHT = 0x10000

export interface PictureSize {
  width: number
  height: number
}

export interface SteadyFrames {
  /** How long every frame lasts, counted from the clip's start. */
  frameSec: number
  /** Of the first picture. Nothing where it lies on its side in the file. */
  size?: PictureSize | undefined
}

async function framesOf(film: FilmBytes, track: Mp4Box): Promise<SteadyFrames | undefined> {
  const tables = await findInMp4Box(film, track, 'mdia', 'minf', 'stbl')
  const [, , , codec, , , , , , , size = 0] = await numbersOf(film, await findInMp4Box(film, tables, 'stsd'), 11)
  if (codec !== ORDINARY_PICTURE) return undefined
  const [version, , , perSec = 0] = await numbersOf(film, await findInMp4Box(film, track, 'mdia', 'mdhd'), 4)
  const [, lengths, , ticks = 0] = await numbersOf(film, await findInMp4Box(film, tables, 'stts'), 4)
  const [, edits = 0, , skipped = 0] = await numbersOf(film, await findInMp4Box(film, track, 'edts', 'elst'), 4)
  const isSteady = version === 0 && lengths === 1 && edits <= 1 && skipped % ticks === 0
  if (!isSteady || perSec <= 0) return undefined
  const [matrix] = (await numbersOf(film, await findInMp4Box(film, track, 'tkhd'), 11)).slice(-1)
  const isUpright = matrix === UPRIGHT
  return { frameSec: ticks / perSec, size: isUpright ? { width: size >>> 16, height: size & 0xffff } : undefined }
}

/** Nothing for clips of changing rates, and for all that only the media tool knows its way about in. */
export const readSteadyFrames = (path: string): Promise<SteadyFrames | undefined> =>
  readFilm(path, async (film) => {
    for await (const track of tracksOf(film)) {
      const frames = await framesOf(film, track)
      if (frames) return frames
    }
    return undefined
  })
