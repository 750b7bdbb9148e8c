/**
 * Checks a border picture from its raw bytes without decoding a pixel. Size comes first, then the
 * signature, then the header reader for that format, which answers with the sides or with a
 * problem; a string therefore ends the check. Transparency here means what the header declares, so
 * a picture with an alpha channel that is opaque throughout still passes.
 */
export type BorderPictureProblem = 'unreadable' | 'unsupported' | 'opaque' | 'too-large' | 'svg'

export type BorderPictureCheck =
  | { ok: true; ext: 'png' | 'webp'; width: number; height: number }
  | { ok: false; problem: BorderPictureProblem }

export const MAX_BORDER_BYTES = 5 * 1024 * 1024
const MAX_SIDE = 4096
const PNG_SIGNATURE = Buffer.from('89504e470d0a1a0a', 'hex')
const SVG_LOOK_BYTES = 1024

type Found = { width: number; height: number } | BorderPictureProblem

/** Tells by its first bytes whether a picture can frame a camera: PNG or WebP, and transparent somewhere. */
export function sniffBorderImage(bytes: Buffer): BorderPictureCheck {
  if (bytes.length > MAX_BORDER_BYTES) return { ok: false, problem: 'too-large' }
  const isPng = bytes.subarray(0, 8).equals(PNG_SIGNATURE)
  // Bytes 4 to 7 between the two tags hold the length of the RIFF data, so they are not compared.
  const isWebp = tag(bytes, 0) === 'RIFF' && tag(bytes, 8) === 'WEBP'
  if (!isPng && !isWebp) return { ok: false, problem: isSvg(bytes) ? 'svg' : 'unsupported' }
  const found = isPng ? readPng(bytes) : readWebp(bytes)
  if (typeof found === 'string') return { ok: false, problem: found }
  const { width, height } = found
  if (width < 1 || height < 1) return { ok: false, problem: 'unreadable' }
  if (Math.max(width, height) > MAX_SIDE) return { ok: false, problem: 'too-large' }
  return { ok: true, ext: isPng ? 'png' : 'webp', width, height }
}

/**
 * Latin-1 gives one character for each byte, and a buffer that is too short gives a shorter
 * string, so comparisons fail instead of throwing.
 */
const tag = (bytes: Buffer, at: number) => bytes.toString('latin1', at, at + 4)

function isSvg(bytes: Buffer) {
  const start = bytes.toString('utf8', 0, SVG_LOOK_BYTES).trimStart().toLowerCase()
  return start.startsWith('<') && start.includes('<svg')
}

function readPng(bytes: Buffer): Found {
  // 33 bytes are the signature of 8 and the whole IHDR chunk of 25, so the fixed offsets below
  // stay inside the buffer.
  if (bytes.length < 33 || tag(bytes, 12) !== 'IHDR') return 'unreadable'
  const colorType = bytes[25]
  // Types 4 and 6 carry an alpha channel. Others, such as palettes, can be transparent only
  // through a tRNS chunk.
  const isTransparent = colorType === 4 || colorType === 6 || hasTransparentColor(bytes)
  return isTransparent ? { width: bytes.readUInt32BE(16), height: bytes.readUInt32BE(20) } : 'opaque'
}

function hasTransparentColor(png: Buffer) {
  let position = 8
  while (position + 8 <= png.length) {
    const type = tag(png, position + 4)
    if (type === 'tRNS') return true
    if (type === 'IDAT' || type === 'IEND') return false
    // A chunk is its length, type, data and checksum, so 12 bytes plus the data. IHDR with 13
    // bytes leads from 8 to 33. The step is at least 12, so the loop ends even on broken lengths.
    position += 12 + png.readUInt32BE(position)
  }
  return false
}

function readWebp(bytes: Buffer): Found {
  if (bytes.length < 30) return 'unreadable'
  const chunk = tag(bytes, 12)
  if (chunk === 'VP8X') {
    const flags = bytes.readUInt8(20)
    if (flags & 0x02) return 'unsupported' // animated
    // Sides are stored less one in 24 bits: 63 means 64 pixels.
    return flags & 0x10 ? { width: bytes.readUIntLE(24, 3) + 1, height: bytes.readUIntLE(27, 3) + 1 } : 'opaque'
  }
  if (chunk === 'VP8L' && bytes[20] === 0x2f) {
    // From the lowest bit: 14 bits of width less one, 14 of height less one, then the alpha bit. A
    // 64x32 picture holds 63 and 31.
    const packed = bytes.readUInt32LE(21)
    const isTransparent = (packed >>> 28) & 1
    return isTransparent ? { width: (packed & 0x3fff) + 1, height: ((packed >>> 14) & 0x3fff) + 1 } : 'opaque'
  }
  return chunk === 'VP8 ' ? 'opaque' : 'unreadable'
}
