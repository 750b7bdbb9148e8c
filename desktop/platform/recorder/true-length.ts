import { open } from 'node:fs/promises'
import { whileLocked } from '../../files/move-file.ts'
import { type FilmBytes, filmBytes } from '../../media/clips/film-bytes.ts'
import { findMp4Box, type Mp4Box } from '../../media/clips/mp4-boxes.ts'

/** Where the headers of a film and of a track tell their lengths, in milliseconds. */
const FILM_LENGTH_AT = 16
const TRACK_LENGTH_AT = 20
const EDIT_BYTES = 12

interface ToldLength {
  /** In the file. */
  at: number
  toldMs: number
  trueMs: number
}

/**
 * Corrects the length in a clip's headers. A clip that begins between two keyframes also contains the pictures since
 * the first one, which aren't shown. Old media tools count them, so that video players would show the last picture for
 * too long. Returns the length in milliseconds.
 */
export async function setTrueLength(path: string): Promise<number> {
  const lengths = await whileLocked(() => readLengths(path))
  const wrong = lengths.filter(({ toldMs, trueMs }) => toldMs !== trueMs)
  if (wrong.length > 0)
    await whileLocked(() => correct(path, wrong)).catch((error: unknown) =>
      console.warn('[recorder] a clip tells a wrong length', error),
    )
  return Math.max(...lengths.map(({ trueMs }) => trueMs))
}

async function readLengths(path: string): Promise<ToldLength[]> {
  const file = await open(path)
  try {
    const film = await filmBytes(file)
    const movie = await findMp4Box(film, 0, film.size, 'moov')
    const header = movie && (await findMp4Box(film, movie.contentStart, movie.end, 'mvhd'))
    const tracks = movie ? await readTracks(film, movie) : []
    const trueMs = Math.max(0, ...tracks.map((track) => track.trueMs))
    if (!header || trueMs === 0) throw new Error('the clip came out empty')
    const at = header.contentStart + FILM_LENGTH_AT
    return [...tracks, { at, trueMs, toldMs: await readNumber(film, at) }]
  } finally {
    await file.close()
  }
}

async function readTracks(film: FilmBytes, movie: Mp4Box) {
  const tracks: ToldLength[] = []
  const findTrack = (from: number) => findMp4Box(film, from, movie.end, 'trak')
  for (let track = await findTrack(movie.contentStart); track; track = await findTrack(track.end)) {
    const header = await findMp4Box(film, track.contentStart, track.end, 'tkhd')
    if (!header) break
    const at = header.contentStart + TRACK_LENGTH_AT
    const toldMs = await readNumber(film, at)
    tracks.push({ at, toldMs, trueMs: (await readShownMs(film, track)) ?? toldMs })
  }
  return tracks
}

/** What a track's edit list shows of it. */
async function readShownMs(film: FilmBytes, track: Mp4Box) {
  const edits = await findMp4Box(film, track.contentStart, track.end, 'edts')
  const list = edits && (await findMp4Box(film, edits.contentStart, edits.end, 'elst'))
  if (!list) return undefined
  const content = await film.at(list.contentStart, list.end - list.contentStart)
  const count = content.readUInt32BE(4)
  return Array.from({ length: count }, (_, edit) => content.readUInt32BE(8 + edit * EDIT_BYTES)).reduce(
    (sum, length) => sum + length,
    0,
  )
}

const readNumber = async (film: FilmBytes, at: number) => (await film.at(at, 4)).readUInt32BE()

async function correct(path: string, wrong: readonly ToldLength[]) {
  const file = await open(path, 'r+')
  try {
    for (const { at, trueMs } of wrong) {
      const bytes = Buffer.alloc(4)
      bytes.writeUInt32BE(trueMs)
      await file.write(bytes, 0, bytes.length, at)
    }
  } finally {
    await file.close()
  }
}
