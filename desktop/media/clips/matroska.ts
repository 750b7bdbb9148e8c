import type { FilmBytes } from './film-bytes.ts'

/*
 * What .mkv and .webm files are made of: elements with an id, a size and either a value or more elements. Both numbers
 * are as long as the zero bits at their start tell.
 */
const HEADER = 0x1a45dfa3
const SEGMENT = 0x18538067
const INFO = 0x1549a966
const TIME_SCALE = 0x2ad7b1
const DURATION = 0x4489
const CLUSTER = 0x1f43b675
const CLUSTER_TIME = 0xe7
const SIMPLE_BLOCK = 0xa3
const BLOCK_GROUP = 0xa0
const BLOCK = 0xa1

const MAX_ELEMENT_HEADER_BYTES = 12
const MAX_NUMBER_BYTES = 8
/** How many places with the bytes of a cluster's id are tried. Pictures may contain the same bytes by chance. */
const MAX_TRIES = 16
const MAX_ELEMENTS_BEFORE_TIME = 4
/** More than recorders put into one cluster. */
const MAX_BLOCKS = 20_000
/** Holds the last cluster of any clip that was made for watching. */
const TAIL_BYTES = 8 * 1024 * 1024
const USUAL_TIME_SCALE = 1_000_000
const NS_PER_SEC = 1e9

interface Element {
  id: number
  contentStart: number
  /** Infinite while the writer did not know it, as in a live recording. */
  end: number
}

const lengthAt = (bytes: Buffer, at: number) => Math.clz32(bytes[at] ?? 0) - 23

function elementAt(bytes: Buffer, at = 0): Element | undefined {
  const idLength = lengthAt(bytes, at)
  const sizeAt = at + idLength
  const sizeLength = lengthAt(bytes, sizeAt)
  const contentStart = sizeAt + sizeLength
  if (idLength > 4 || sizeLength > 8 || contentStart > bytes.length) return undefined
  const lengthMark = 256 >> sizeLength
  const size = numberAt(bytes, sizeAt + 1, contentStart, (bytes[sizeAt] ?? 0) - lengthMark)
  const isUnknown = size >= 2 ** (7 * sizeLength) - 1
  return { id: numberAt(bytes, at, sizeAt), contentStart, end: isUnknown ? Infinity : contentStart + size }
}

const numberAt = (bytes: Buffer, start: number, end: number, before = 0) =>
  bytes.subarray(start, end).reduce((value, byte) => value * 256 + byte, before)

async function find(film: FilmBytes, id: number, { contentStart: start, end }: Omit<Element, 'id'>) {
  for (let position = start; position < end;) {
    const element = elementAt(await film.at(position, MAX_ELEMENT_HEADER_BYTES))
    if (!element) return undefined
    const found = { id: element.id, contentStart: position + element.contentStart, end: position + element.end }
    if (found.id === id) return found
    position = found.end
  }
  return undefined
}

const readValue = (film: FilmBytes, { contentStart, end }: Element) =>
  film.at(contentStart, Math.min(MAX_NUMBER_BYTES, end - contentStart))

function* elementsFrom(bytes: Buffer, start: number) {
  for (let element = elementAt(bytes, start); element; element = elementAt(bytes, element.end)) {
    yield element
    if (element.end >= bytes.length) return
  }
}

/** When a block is shown, counted from its cluster's time; 0 for other elements. */
function blockTime(bytes: Buffer, element: Element) {
  const block = element.id === BLOCK_GROUP ? elementAt(bytes, element.contentStart) : element
  const timeAt = block && block.contentStart + lengthAt(bytes, block.contentStart)
  const isBlock = timeAt && (block.id === SIMPLE_BLOCK || block.id === BLOCK) && timeAt + 2 <= bytes.length
  return isBlock ? bytes.readInt16BE(timeAt) : 0
}

/** The time of a cluster's last block, in the file's own unit. Nothing where only the bytes of its id stand. */
function lastTimeOf(bytes: Buffer, cluster: Element, left: { blocks: number }): number | undefined {
  let clusterTime: number | undefined
  let last = 0
  let elements = 0
  for (const element of elementsFrom(bytes, cluster.contentStart)) {
    const { id, contentStart, end } = element
    if (id === CLUSTER_TIME) clusterTime = numberAt(bytes, contentStart, Math.min(end, contentStart + MAX_NUMBER_BYTES))
    last = Math.max(last, blockTime(bytes, element))
    elements += 1
    left.blocks -= 1
    if (left.blocks < 0 || (clusterTime === undefined && elements > MAX_ELEMENTS_BEFORE_TIME)) return undefined
  }
  return clusterTime === undefined ? undefined : clusterTime + last
}

/** Finds the end time of the last cluster, because the header of a live recording has no length. */
async function lastTime(film: FilmBytes) {
  const tail = await film.at(Math.max(0, film.size - TAIL_BYTES), TAIL_BYTES)
  const id = Buffer.alloc(4)
  id.writeUInt32BE(CLUSTER)
  let at = tail.length
  const left = { blocks: MAX_BLOCKS }
  for (let tries = 0; tries < MAX_TRIES && at > 0; tries += 1) {
    at = tail.lastIndexOf(id, at - 1)
    const cluster = at < 0 ? undefined : elementAt(tail, at)
    const time = cluster && lastTimeOf(tail, cluster, left)
    if (time !== undefined) return time
  }
  return undefined
}

/** In seconds; nothing for files of another kind. */
export async function matroskaDuration(film: FilmBytes): Promise<number | undefined> {
  if (elementAt(await film.at(0, MAX_ELEMENT_HEADER_BYTES))?.id !== HEADER) return undefined
  const segment = await find(film, SEGMENT, { contentStart: 0, end: film.size })
  const info = segment && (await find(film, INFO, { ...segment, end: Math.min(segment.end, film.size) }))
  if (!info) return undefined
  const scaleElement = await find(film, TIME_SCALE, info)
  const scaleValue = scaleElement && (await readValue(film, scaleElement))
  const scale = scaleValue ? numberAt(scaleValue, 0, scaleValue.length) : USUAL_TIME_SCALE
  const stated = await find(film, DURATION, info)
  const value = stated && (await readValue(film, stated))
  const duration = value && (value.length === 4 ? value.readFloatBE() : value.readDoubleBE())
  const units = duration || (await lastTime(film))
  return units === undefined ? undefined : (units * scale) / NS_PER_SEC
}
