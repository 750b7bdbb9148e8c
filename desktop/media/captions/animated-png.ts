import { crc32, deflateSync } from 'node:zlib'
import type { Size } from '../composition/checks.ts'

/** What an animated picture shows next; nothing when it is empty for a while. */
export interface AnimationFrame {
  hundredths: number
  /** A PNG file with transparency, and where it lies. */
  picture?: { png: Buffer; x: number; y: number } | undefined
}

/** The longest that one frame can stand. */
export const MAX_FRAME_HUNDREDTHS = 0xffff
/** The format needs a full-sized first picture. That is an empty one, so all others are shown this much later. */
export const EMPTY_START_SEC = 0.01

const SIGNATURE = Buffer.from('89504e470d0a1a0a', 'hex')
/** Eight bits for each of red, green, blue and opacity. */
const KIND = Buffer.from([8, 6, 0, 0, 0])
/** Frame options: clear the frame after it was shown, and don't mix it with the one before. */
const ALONE = Buffer.from([1, 0])
const HUNDREDTHS_A_SECOND = 100

function numbers(...values: number[]) {
  const bytes = Buffer.alloc(values.length * 4)
  for (const [index, value] of values.entries()) bytes.writeUInt32BE(value, index * 4)
  return bytes
}

function chunk(type: string, ...parts: readonly Buffer[]) {
  const body = Buffer.concat([Buffer.from(type, 'latin1'), ...parts])
  return Buffer.concat([numbers(body.length - 4), body, numbers(crc32(body))])
}

/** The size and the packed pixels of a PNG file. */
function readPng(png: Buffer) {
  const pixels: Buffer[] = []
  for (let at = SIGNATURE.length; at < png.length; at += png.readUInt32BE(at) + 12)
    if (png.toString('latin1', at + 4, at + 8) === 'IDAT')
      pixels.push(png.subarray(at + 8, at + 8 + png.readUInt32BE(at)))
  return { width: png.readUInt32BE(16), height: png.readUInt32BE(20), pixels: Buffer.concat(pixels) }
}

const emptyPixels = ({ width, height }: Size) => deflateSync(Buffer.alloc((width * 4 + 1) * height))

/** Writes an animated PNG file piece by piece: media tools of every age play it, transparency included. */
export async function* animatedPng(
  size: Size,
  frameCount: number,
  frames: AsyncIterable<AnimationFrame>,
): AsyncGenerator<Buffer> {
  const { width, height } = size
  const nothing = { width: 1, height: 1, pixels: emptyPixels({ width: 1, height: 1 }) }
  let number = 0
  const control = (part: Size, x: number, y: number, hundredths: number) =>
    chunk('fcTL', numbers(number++, part.width, part.height, x, y, hundredths * 0x10000 + HUNDREDTHS_A_SECOND), ALONE)

  yield Buffer.concat([
    SIGNATURE,
    chunk('IHDR', numbers(width, height), KIND),
    chunk('acTL', numbers(frameCount + 1, 1)),
    control(size, 0, 0, EMPTY_START_SEC * HUNDREDTHS_A_SECOND),
    chunk('IDAT', emptyPixels(size)),
  ])
  for await (const { hundredths, picture } of frames) {
    const { pixels, ...part } = picture ? readPng(picture.png) : nothing
    yield control(part, picture?.x ?? 0, picture?.y ?? 0, hundredths)
    yield chunk('fdAT', numbers(number++), pixels)
  }
  yield chunk('IEND')
}
