import { orientationIn, orientationNote } from './exif.ts'

export interface Picture {
  /** The usual ending of what it really is. */
  readonly ending: '.jpg' | '.png' | '.gif' | '.webp'
  readonly width: number
  readonly height: number
  /** How it is to be turned when shown, from 1 (not at all) to 8, as photos note it. */
  readonly turn: number
  readonly isMoving: boolean
  /** The colour profile of a PNG, which may unpack to a thousand times its size. */
  readonly packedProfile?: Uint8Array | undefined
  /**
   * The file without its metadata, such as place, camera, owner, time, thumbnails and attached films. Its pixels,
   * colours, animation and orientation stay the same.
   */
  clean(): Uint8Array<ArrayBuffer>
}

/** Looks into a file, whatever its name and type. Nothing for what is no picture of these kinds, or hardly begins. */
export function readPicture(file: Uint8Array): Picture | undefined {
  const kind = KINDS.find(({ start }) => start.test(latin(file, 0, 16)))
  try {
    const found = kind?.read(file)
    if (!kind || !found || found.width < 1 || found.height < 1) return undefined
    const { parts, ...facts } = found
    return { ending: kind.ending, ...facts, clean: () => joined(parts) }
  } catch (error) {
    if (error instanceof RangeError) return undefined // it ends too early, or has too many parts
    throw error
  }
}

interface Found extends Omit<Picture, 'ending' | 'clean'> {
  parts: readonly Uint8Array[]
}

/** Far more than real pictures have. Each part takes time, and much more memory than it has bytes. */
const MOST_PARTS = 100_000
/** A JPEG can be drawn over and over again, with a few bytes each time, which keeps browsers busy for minutes. */
const MOST_SCANS = 50

/** Returns what must be called at each part of a file, also at those that are left out. */
function partCounter() {
  let count = 0
  return () => {
    count += 1
    if (count > MOST_PARTS) throw new RangeError('too many parts')
  }
}

const KINDS = [
  { ending: '.jpg', start: /^\xff\xd8\xff/, read: readJpeg },
  { ending: '.png', start: /^\x89PNG\r\n/, read: readPng },
  { ending: '.gif', start: /^GIF8[79]a/, read: readGif },
  { ending: '.webp', start: /^RIFF[^]{4}WEBP/, read: readWebp },
] as const

const viewOf = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
const latin = (bytes: Uint8Array, start: number, length: number) =>
  String.fromCharCode(...bytes.subarray(start, start + length))
const bytesOf = (text: string) => Uint8Array.from(text, (letter) => letter.charCodeAt(0))

function joined(parts: readonly Uint8Array[]): Uint8Array<ArrayBuffer> {
  const whole = new Uint8Array(parts.reduce((sum, { length }) => sum + length, 0))
  let at = 0
  for (const part of parts) {
    whole.set(part, at)
    at += part.length
  }
  return whole
}

const EXIF = 'Exif\0\0'

function readJpeg(file: Uint8Array): Found {
  const view = viewOf(file)
  const countPart = partCounter()
  const parts: Uint8Array[] = []
  let [width, height, turn, scans] = [0, 0, 1, 0]
  let at = 2
  while (at + 4 <= file.length) {
    const marker = file[at + 1] ?? 0
    if (file[at] !== 0xff || marker === 0xff) {
      at += 1 // programs may fill up with such bytes
      continue
    }
    if (marker === 0xd9) break // phones put films and further pictures behind the end
    if (marker <= 0x01 || (marker >= 0xd0 && marker <= 0xd8)) {
      at += 2 // these have no content
      continue
    }
    countPart()
    const end = at + 2 + Math.max(2, view.getUint16(at + 2))
    if (marker === 0xe1 && latin(file, at + 4, EXIF.length) === EXIF && turn === 1)
      turn = orientationIn(file.subarray(at + 4 + EXIF.length, end))
    if (marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker)) {
      width = Math.max(width, view.getUint16(at + 7))
      height = Math.max(height, view.getUint16(at + 5))
    }
    if (isPartOfPicture(marker, latin(file, at + 4, 12))) parts.push(file.subarray(at, end))
    at = end
    if (marker !== 0xda) continue
    at = endOfScan(file, end)
    scans += 1
    if (scans > MOST_SCANS) throw new RangeError('too many scans')
    parts.push(file.subarray(end, at))
  }
  const note = turn > 1 ? [jpegNote(turn)] : []
  return {
    width,
    height,
    turn,
    isMoving: false,
    parts: [file.subarray(0, 2), ...note, ...parts, Uint8Array.of(0xff, 0xd9)],
  }
}

/** Of what programs add by themselves, only the colours and how they are stored. */
function isPartOfPicture(marker: number, name: string) {
  if (marker === 0xe0) return name.startsWith('JFIF\0')
  if (marker === 0xe2) return name === 'ICC_PROFILE\0'
  if (marker === 0xee) return name.startsWith('Adobe')
  return marker !== 0xfe && (marker < 0xe0 || marker > 0xef)
}

/** Where the next marker stands that doesn't belong to the pixels. */
function endOfScan(file: Uint8Array, start: number): number {
  for (let at = start; at + 1 < file.length; at++) {
    if (file[at] !== 0xff) continue
    const next = file[at + 1] ?? 0
    const isWithin = next === 0 || next === 0xff || (next >= 0xd0 && next <= 0xd7)
    if (!isWithin) return at
  }
  return file.length
}

function jpegNote(turn: number) {
  const content = joined([bytesOf(EXIF), orientationNote(turn)])
  return joined([Uint8Array.of(0xff, 0xe1, 0, content.length + 2), content])
}

/**
 * The chunks that are kept: those with a capital first letter, which every reader needs, and those for colours and
 * animation.
 */
const PNG_PARTS = /^([A-Z].{3}|tRNS|gAMA|cHRM|sRGB|iCCP|sBIT|cICP|mDCV|cLLI|bKGD|pHYs|acTL|fcTL|fdAT)$/

function readPng(file: Uint8Array): Found {
  const view = viewOf(file)
  const countPart = partCounter()
  const parts = [file.subarray(0, 8)]
  let [width, height, turn, isMoving] = [0, 0, 1, false]
  let profile: Uint8Array | undefined
  for (let at = 8; at + 12 <= file.length;) {
    countPart()
    const end = at + 12 + view.getUint32(at)
    const type = latin(file, at + 4, 4)
    const isSecondProfile = type === 'iCCP' && profile // programs only use the first
    if (PNG_PARTS.test(type) && !isSecondProfile) parts.push(file.subarray(at, end))
    if (type === 'iCCP') profile ??= file.subarray(at + 8, end - 4)
    if (type === 'IHDR')
      [width, height] = [Math.max(width, view.getUint32(at + 8)), Math.max(height, view.getUint32(at + 12))]
    if (type === 'eXIf') {
      turn = orientationIn(file.subarray(at + 8, end - 4))
      if (turn > 1) parts.push(pngChunk(type, orientationNote(turn)))
    }
    isMoving ||= type === 'acTL'
    if (type === 'IEND') break
    at = end
  }
  // Its name ends with a zero, and another byte tells how it is packed.
  return { width, height, turn, isMoving, packedProfile: profile?.subarray(profile.indexOf(0) + 2), parts }
}

function pngChunk(type: string, content: Uint8Array) {
  const body = joined([bytesOf(type), content])
  const [length, check] = [new Uint8Array(4), new Uint8Array(4)]
  viewOf(length).setUint32(0, content.length)
  viewOf(check).setUint32(0, checksum(body))
  return joined([length, body, check])
}

/** CRC-32. Browsers have none of their own. */
function checksum(bytes: Uint8Array): number {
  let sum = 0xffffffff
  for (const byte of bytes) {
    sum ^= byte
    for (let bit = 0; bit < 8; bit++) sum = (sum >>> 1) ^ (sum & 1 ? 0xedb88320 : 0)
  }
  return ~sum >>> 0
}

/** How often an animation goes round. */
const GIF_LOOPS = /^(NETSCAPE2\.0|ANIMEXTS1\.0)$/

/** A frame's own colours, or those of all. */
const tableBytes = (flags: number) => (flags & 0x80 ? 3 * 2 ** ((flags & 7) + 1) : 0)

function readGif(file: Uint8Array): Found {
  const view = viewOf(file)
  const endOfBlocks = (start: number) => {
    let at = start
    while (view.getUint8(at) !== 0) at += 1 + view.getUint8(at)
    return at + 1
  }
  const countPart = partCounter()
  let at = 13 + tableBytes(view.getUint8(10))
  const parts = [file.subarray(0, at)]
  let [width, height, frames] = [view.getUint16(6, true), view.getUint16(8, true), 0]
  while (at < file.length && file[at] !== 0x3b) {
    const isFrame = file[at] === 0x2c
    if (!isFrame && file[at] !== 0x21) break // what follows can't be shown
    countPart()
    const start = at
    if (isFrame) {
      // Browsers make room for frames that reach beyond the picture.
      width = Math.max(width, view.getUint16(at + 1, true) + view.getUint16(at + 5, true))
      height = Math.max(height, view.getUint16(at + 3, true) + view.getUint16(at + 7, true))
      frames += 1
    }
    try {
      at = endOfBlocks(isFrame ? at + 11 + tableBytes(view.getUint8(at + 9)) : at + 2)
    } catch {
      at = file.length // the last frame of a picture that was cut off
    }
    const isControl = file[start + 1] === 0xf9
    const isLoops = file[start + 1] === 0xff && GIF_LOOPS.test(latin(file, start + 3, 11))
    if (isFrame || isControl || isLoops) parts.push(file.subarray(start, at))
  }
  return { width, height, turn: 1, isMoving: frames > 1, parts: [...parts, Uint8Array.of(0x3b)] }
}

const WEBP_PARTS = /^(VP8[ LX]|ALPH|ANIM|ANMF|ICCP)$/
const [HAS_EXIF, HAS_XMP] = [0x08, 0x04]

function readWebp(file: Uint8Array): Found {
  const view = viewOf(file)
  const countPart = partCounter()
  const parts: Uint8Array[] = []
  let turn = 1
  for (let at = 12; at + 8 <= file.length;) {
    countPart()
    const type = latin(file, at, 4)
    const size = view.getUint32(at + 4, true)
    const end = at + 8 + size + (size % 2)
    if (type === 'EXIF') {
      const content = file.subarray(at + 8, at + 8 + size)
      turn = orientationIn(latin(content, 0, EXIF.length) === EXIF ? content.subarray(EXIF.length) : content)
    }
    if (WEBP_PARTS.test(type)) parts.push(file.slice(at, end))
    at = end
  }
  const [first] = parts
  if (first && latin(first, 0, 4) === 'VP8X' && first.length > 8) {
    first[8] = ((first[8] ?? 0) & ~(HAS_EXIF | HAS_XMP)) | (turn > 1 ? HAS_EXIF : 0)
    if (turn > 1) parts.push(webpChunk('EXIF', orientationNote(turn)))
  }
  const isMoving = parts.some((part) => latin(part, 0, 4) === 'ANMF')
  const content = joined([bytesOf('WEBP'), ...parts])
  return { ...webpSize(first ?? new Uint8Array()), turn, isMoving, parts: [webpChunk('RIFF', content)] }
}

/** As the first part tells it, in one of three ways. */
function webpSize(part: Uint8Array) {
  const view = viewOf(part)
  const type = latin(part, 0, 4)
  if (type === 'VP8X') {
    const side = (at: number) => 1 + view.getUint16(at, true) + (view.getUint8(at + 2) << 16)
    return { width: side(12), height: side(15) }
  }
  if (type === 'VP8L') {
    const bits = view.getUint32(9, true)
    return { width: 1 + (bits & 0x3fff), height: 1 + ((bits >>> 14) & 0x3fff) }
  }
  return { width: view.getUint16(14, true) & 0x3fff, height: view.getUint16(16, true) & 0x3fff }
}

function webpChunk(type: string, content: Uint8Array) {
  const size = new Uint8Array(4)
  viewOf(size).setUint32(0, content.length, true)
  return joined([bytesOf(type), size, content])
}
