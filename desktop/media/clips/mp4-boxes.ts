import { readFilm, type FilmBytes } from './film-bytes.ts'

/** Where a box's content lies in its file. */
export interface Mp4Box {
  contentStart: number
  end: number
}

const LONG_HEADER_BYTES = 16
const MAX_DURATION_SEC = 86_400

/** Finds the first box of a type between two positions. Reads box headers alone; a damaged file ends the search. */
export async function findMp4Box(
  film: FilmBytes,
  start: number,
  end: number,
  type: string,
): Promise<Mp4Box | undefined> {
  let position = start
  while (end - position >= 8) {
    const header = await film.at(position, Math.min(LONG_HEADER_BYTES, end - position))
    if (header.length < 8) return undefined
    let size = header.readUInt32BE(0)
    let headerBytes = 8
    if (size === 1) {
      if (header.length < LONG_HEADER_BYTES) return undefined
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

/** Follows the boxes of these types, each of which lies in the one before. */
export async function findInMp4Box(film: FilmBytes, box: Mp4Box | undefined, ...path: readonly string[]) {
  let found = box
  for (const type of path) found = found && (await findMp4Box(film, found.contentStart, found.end, type))
  return found
}

/** All boxes of a type that lie side by side in another one. */
export async function* mp4BoxesIn(film: FilmBytes, parent: Mp4Box, type: string) {
  let box = await findInMp4Box(film, parent, type)
  while (box) {
    yield box
    box = await findMp4Box(film, box.end, parent.end, type)
  }
}

/** Tells the length and the tracks of a film. Nothing for one in fragments, where it tells of the first one at most. */
export async function findMovie(film: FilmBytes): Promise<Mp4Box | undefined> {
  const movie = await findMp4Box(film, 0, film.size, 'moov')
  return (await findInMp4Box(film, movie, 'mvex')) ? undefined : movie
}

export async function* tracksOf(film: FilmBytes) {
  const movie = await findMovie(film)
  if (movie) yield* mp4BoxesIn(film, movie, 'trak')
}

/** A length that a film can have; nothing for what a damaged one says. */
export const filmLength = (sec: number | undefined) =>
  sec !== undefined && sec > 0 && sec <= MAX_DURATION_SEC ? sec : undefined

/** In seconds, from the movie header; nothing for files of another kind. */
export async function mp4Duration(film: FilmBytes): Promise<number | undefined> {
  const header = await findInMp4Box(film, await findMovie(film), 'mvhd')
  return header && parseMovieHeader(await film.at(header.contentStart, Math.min(32, header.end - header.contentStart)))
}

/** A clip's length in seconds from its movie header; nothing when it has none that makes sense. */
export const readMp4Duration = (path: string): Promise<number | undefined> => readFilm(path, mp4Duration)

function parseMovieHeader(content: Buffer) {
  const isLong = content[0] === 1
  if (content.length < (isLong ? 32 : 20)) return undefined
  const timeScale = content.readUInt32BE(isLong ? 20 : 12)
  const duration = isLong ? Number(content.readBigUInt64BE(24)) : content.readUInt32BE(16)
  return filmLength(duration / timeScale)
}
