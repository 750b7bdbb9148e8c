import type { FileHandle } from 'node:fs/promises'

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

async function read(file: FileHandle, start: number, length: number) {
  const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, start)
  return buffer.subarray(0, bytesRead)
}

async function find(file: FileHandle, id: number, { contentStart: start, end }: Omit<Element, 'id'>) {
  for (let position = start; position < end;) {
    const element = elementAt(await read(file, position, MAX_ELEMENT_HEADER_BYTES))
    if (!element) return undefined
    const found = { id: element.id, contentStart: position + element.contentStart, end: position + element.end }
    if (found.id === id) return found
    position = found.end
  }
  return undefined
}

const readValue = (file: FileHandle, { contentStart, end }: Element) =>
  read(file, contentStart, Math.min(8, end - contentStart))

/** The time of a cluster's last block, in the file's own unit. */
function lastTimeIn(bytes: Buffer, start: number): number | undefined {
  let clusterTime: number | undefined
  let last = 0
  for (let element = elementAt(bytes, start); element; element = elementAt(bytes, element.end)) {
    const { id, contentStart, end } = element
    if (id === CLUSTER_TIME) clusterTime = numberAt(bytes, contentStart, end)
    const block = id === BLOCK_GROUP ? elementAt(bytes, contentStart) : element
    const timeAt = block && block.contentStart + lengthAt(bytes, block.contentStart)
    if (timeAt && (block.id === SIMPLE_BLOCK || block.id === BLOCK) && timeAt + 2 <= bytes.length)
      last = Math.max(last, bytes.readInt16BE(timeAt))
    if (end >= bytes.length) break
  }
  return clusterTime === undefined ? undefined : clusterTime + last
}

/** Live recordings do not say how long they became; their last cluster does. */
async function lastTime(file: FileHandle, size: number) {
  const tail = await read(file, Math.max(0, size - TAIL_BYTES), Math.min(size, TAIL_BYTES))
  const id = Buffer.alloc(4)
  id.writeUInt32BE(CLUSTER)
  for (let at = tail.lastIndexOf(id); at >= 0; at = at > 0 ? tail.lastIndexOf(id, at - 1) : -1) {
    const cluster = elementAt(tail, at)
    const time = cluster && lastTimeIn(tail, cluster.contentStart)
    if (time !== undefined) return time
  }
  return undefined
}

/** In seconds; nothing for files of another kind. */
export async function matroskaDuration(file: FileHandle, size: number): Promise<number | undefined> {
  if (elementAt(await read(file, 0, MAX_ELEMENT_HEADER_BYTES))?.id !== HEADER) return undefined
  const segment = await find(file, SEGMENT, { contentStart: 0, end: size })
  const info = segment && (await find(file, INFO, { ...segment, end: Math.min(segment.end, size) }))
  if (!info) return undefined
  const scaleElement = await find(file, TIME_SCALE, info)
  const scaleValue = scaleElement && (await readValue(file, scaleElement))
  const scale = scaleValue ? numberAt(scaleValue, 0, scaleValue.length) : USUAL_TIME_SCALE
  const stated = await find(file, DURATION, info)
  const value = stated && (await readValue(file, stated))
  const duration = value && (value.length === 4 ? value.readFloatBE() : value.readDoubleBE())
  const units = duration || (await lastTime(file, size))
  return units === undefined ? undefined : (units * scale) / NS_PER_SEC
}
