import { open } from 'node:fs/promises'
import { whileLocked } from '../../files/move-file.ts'
import { readFilm, type FilmBytes } from './film-bytes.ts'
import { findInMp4Box, findMp4Box, tracksOf } from './mp4-boxes.ts'

const TYPE_BYTES = 4
/** What stands before the boxes in a list of sample descriptions, and in the description of a picture. */
const LIST_START_BYTES = 8
const PICTURE_START_BYTES = 78
/** Where the decoder's headers tell how many kinds of them follow. */
const KINDS_AT = 22
const KIND_MASK = 0x3f
const IS_COMPLETE = 0x80
/** Without one of each, no picture can be decoded. */
const NEEDED_KINDS = [32, 33, 34]

/**
 * Changes an HEVC film's type from "hev1" to "hvc1", which says that all of its headers are at the beginning. The media
 * tool does write them there, but uses the first type, which Apple's players refuse.
 */
export async function markHevc(path: string): Promise<void> {
  try {
    const description = await readFilm(path, describeAnew)
    if (description) await whileLocked(() => overwrite(path, description))
  } catch (error) {
    console.warn(`[media] ${path} does not play on Apple's devices`, error)
  }
}

async function overwrite(path: string, { at, bytes }: { readonly at: number; readonly bytes: Buffer }) {
  const file = await open(path, 'r+')
  await file.write(bytes, 0, bytes.length, at).finally(() => file.close())
}

async function describeAnew(film: FilmBytes) {
  const picture = await findPicture(film)
  const headers = picture && (await findMp4Box(film, picture.contentStart + PICTURE_START_BYTES, picture.end, 'hvcC'))
  if (!headers) return undefined
  const at = picture.contentStart - TYPE_BYTES
  const bytes = Buffer.from(await film.at(at, headers.end - at))
  bytes.write('hvc1', 'latin1')
  return completeHeaders(bytes.subarray(headers.contentStart - at)) ? { at, bytes } : undefined
}

async function findPicture(film: FilmBytes) {
  for await (const track of tracksOf(film)) {
    const list = await findInMp4Box(film, track, 'mdia', 'minf', 'stbl', 'stsd')
    const picture = list && (await findMp4Box(film, list.contentStart + LIST_START_BYTES, list.end, 'hev1'))
    if (picture) return picture
  }
  return undefined
}

/** Notes of each kind of header that no more of it comes later. False when some are not there at all. */
function completeHeaders(headers: Buffer) {
  const found = new Set<number>()
  let at = KINDS_AT + 1
  for (let kinds = headers.readUInt8(KINDS_AT); kinds > 0; kinds -= 1) {
    const kind = headers.readUInt8(at) & KIND_MASK
    if (NEEDED_KINDS.includes(kind)) headers.writeUInt8(kind | IS_COMPLETE, at)
    found.add(kind)
    const count = headers.readUInt16BE(at + 1)
    at += 3
    for (let header = 0; header < count; header += 1) at += 2 + headers.readUInt16BE(at)
  }
  return NEEDED_KINDS.every((kind) => found.has(kind))
}
