import type { FilmBytes } from './film-bytes.ts'
import { findInMp4Box, findMp4Box, mp4BoxesIn, type Mp4Box } from './mp4-boxes.ts'

/*
 * Recorders write MP4s in fragments, so that a crash costs little. Each fragment tells of its own frames alone. A list
 * of them ends the file, unless it was broken off.
 */

/** More than twelve hours need. */
const MAX_LIST_BYTES = 1_000_000
/** Holds the last fragment of most recordings. */
const TAIL_BYTES = 8 * 1024 * 1024

const contentOf = async (film: FilmBytes, box: Mp4Box | undefined) =>
  box ? film.at(box.contentStart, Math.min(MAX_LIST_BYTES, box.end - box.contentStart)) : Buffer.alloc(0)

/** Bytes that are there for each of the flags that are set. */
const bytesFor = (flags: number, sizes: Readonly<Record<number, number>>) =>
  Object.entries(sizes).reduce((bytes, [flag, size]) => bytes + (flags & Number(flag) ? size : 0), 0)

async function findLastFragment(film: FilmBytes) {
  const listBytes = (await film.at(film.size - 4, 4)).readUInt32BE()
  const listStart = Math.max(0, film.size - listBytes)
  const list = await findMp4Box(film, listStart, film.size, 'mfra')
  if (!list) return findInTail(film)
  const rows = await contentOf(film, await findInMp4Box(film, list, 'tfra'))
  // A row ends with three numbers, each as long as is told here.
  const lengths = rows.readUInt32BE(8)
  const endBytes = ((lengths >> 4) & 3) + ((lengths >> 2) & 3) + (lengths & 3) + 3
  const placeEnd = rows.length - endBytes
  const place = rows[0] === 1 ? Number(rows.readBigUInt64BE(placeEnd - 8)) : rows.readUInt32BE(placeEnd - 4)
  const last = await findMp4Box(film, place, film.size, 'moof')
  const frames = last && (await findMp4Box(film, last.end, film.size, 'mdat'))
  return frames?.end === listStart ? last : findInTail(film) // some lists leave out fragments
}

async function findInTail(film: FilmBytes) {
  const start = Math.max(0, film.size - TAIL_BYTES)
  const at = (await film.at(start, TAIL_BYTES)).lastIndexOf('moof')
  return at < 4 ? undefined : findMp4Box(film, start + at - 4, film.size, 'moof')
}

/** How long the frames of a run are shown. */
function runTicks(run: Buffer, usualTicks: number) {
  const flags = run.readUInt32BE(0)
  const count = run.readUInt32BE(4)
  if (!(flags & 0x100)) return count * usualTicks
  const start = 8 + bytesFor(flags, { 0x1: 4, 0x4: 4 })
  const rowBytes = bytesFor(flags, { 0x100: 4, 0x200: 4, 0x400: 4, 0x800: 4 })
  let ticks = 0
  for (let row = 0; row < count; row += 1) ticks += run.readUInt32BE(start + row * rowBytes)
  return ticks
}

/** A fragment may hold frames of the sound alone, which has a clock of its own. */
async function ticksPerSec(film: FilmBytes, movie: Mp4Box, trackId: number) {
  for await (const track of mp4BoxesIn(film, movie, 'trak')) {
    const id = await contentOf(film, await findInMp4Box(film, track, 'tkhd'))
    if (id.readUInt32BE(id[0] === 1 ? 20 : 12) !== trackId) continue
    const header = await contentOf(film, await findInMp4Box(film, track, 'mdia', 'mdhd'))
    return header.readUInt32BE(header[0] === 1 ? 20 : 12)
  }
  return undefined
}

async function usualFrameTicks(film: FilmBytes, defaults: Mp4Box, trackId: number) {
  for await (const box of mp4BoxesIn(film, defaults, 'trex')) {
    const usual = await contentOf(film, box)
    if (usual.readUInt32BE(4) === trackId) return usual.readUInt32BE(12)
  }
  return 0
}

/** In seconds, from when the last fragment ends; nothing for other films. */
export async function fragmentsDuration(film: FilmBytes): Promise<number | undefined> {
  const movie = await findMp4Box(film, 0, film.size, 'moov')
  const defaults = await findInMp4Box(film, movie, 'mvex')
  const part = defaults && (await findInMp4Box(film, await findLastFragment(film), 'traf'))
  if (!movie || !part) return undefined
  const own = await contentOf(film, await findInMp4Box(film, part, 'tfhd'))
  const [flags, trackId] = [own.readUInt32BE(0), own.readUInt32BE(4)]
  const perSec = await ticksPerSec(film, movie, trackId)
  if (!perSec) return undefined
  const usualTicks =
    flags & 0x8
      ? own.readUInt32BE(8 + bytesFor(flags, { 0x1: 8, 0x2: 4 }))
      : await usualFrameTicks(film, defaults, trackId)
  const time = await contentOf(film, await findInMp4Box(film, part, 'tfdt'))
  let ticks = time[0] === 1 ? Number(time.readBigUInt64BE(4)) : time.readUInt32BE(4)
  for await (const run of mp4BoxesIn(film, part, 'trun')) ticks += runTicks(await contentOf(film, run), usualTicks)
  return ticks / perSec
}
