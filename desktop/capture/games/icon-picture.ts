/*
 * Turns a program's icon into PNG bytes. An icon stored as PNG is passed on as it is; raw pixels
 * are first checked for visible alpha, then reordered and packed into the chunks of a PNG.
 */
import { crc32, deflateSync } from 'node:zlib'
import { PNG_SIGNATURE, type ExecutableIcon } from './read-icon.ts'

const EIGHT_BITS = 8
const RGB_AND_ALPHA = 6

function chunk(name: string, data: Buffer) {
  const body = Buffer.concat([Buffer.from(name, 'latin1'), data])
  const [length, check] = [Buffer.alloc(4), Buffer.alloc(4)]
  length.writeUInt32BE(data.length)
  // The checksum covers the name and the data but not the length.
  check.writeUInt32BE(crc32(body))
  return Buffer.concat([length, body, check])
}

/** Colours and alpha apart, as PNG wants them. */
function encodePng(width: number, height: number, bgra: Buffer): Buffer {
  const header = Buffer.alloc(13)
  header.writeUInt32BE(width, 0)
  header.writeUInt32BE(height, 4)
  header.set([EIGHT_BITS, RGB_AND_ALPHA], 8)
  const rowBytes = width * 4
  const rows = Buffer.alloc((rowBytes + 1) * height) // each row begins with its filter, here none
  for (let pixel = 0; pixel < width * height; pixel += 1) {
    const from = pixel * 4
    // Adds one filter byte for each row so far: at width 48, pixel 48 begins the second row, read
    // from 192 and written to 194.
    const to = from + Math.floor(pixel / width) + 1
    // Blue, green, red, alpha becomes red, green, blue, alpha.
    for (const [index, source] of [2, 1, 0, 3].entries()) rows[to + index] = bgra[from + source] ?? 0
  }
  const parts = [chunk('IHDR', header), chunk('IDAT', deflateSync(rows)), chunk('IEND', Buffer.alloc(0))]
  return Buffer.concat([PNG_SIGNATURE, ...parts])
}

/** An icon without any alpha is no picture that could be shown. */
export function iconToPng(icon: ExecutableIcon): Buffer | undefined {
  if (icon.kind === 'png') return icon.bytes
  const { width, height, pixels } = icon
  const isVisible = pixels.some((value, index) => index % 4 === 3 && value > 0)
  return isVisible ? encodePng(width, height, pixels) : undefined
}
