/**
 * Tells the type and size of a picture from its first bytes, whatever its name says. PNG and GIF
 * have the size at a fixed place, while readJpeg must search for it.
 */
interface Picture {
  ending: '.png' | '.jpg' | '.gif'
  width: number
  height: number
}

/** What a PNG, JPEG or GIF file says of itself; nothing for any other. */
export function readPicture(bytes: Buffer): Picture | undefined {
  try {
    const start = bytes.toString('latin1', 0, 8)
    if (start === '\x89PNG\r\n\x1a\n')
      return { ending: '.png', width: bytes.readUInt32BE(16), height: bytes.readUInt32BE(20) }
    if (/^GIF8[79]a/.test(start)) return { ending: '.gif', width: bytes.readUInt16LE(6), height: bytes.readUInt16LE(8) }
    return start.startsWith('\xff\xd8\xff') ? readJpeg(bytes) : undefined
  } catch (error) {
    if (error instanceof RangeError) return undefined // it ends too early
    throw error
  }
}

function readJpeg(bytes: Buffer): Picture | undefined {
  // Hops from segment to segment. The length excludes the two marker bytes, so a length of 16
  // means a step of 18.
  for (let at = 2; bytes.readUInt8(at) === 0xff; at += 2 + bytes.readUInt16BE(at + 2)) {
    const marker = bytes.readUInt8(at + 1)
    const isFrame = marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker)
    if (isFrame) return { ending: '.jpg', width: bytes.readUInt16BE(at + 7), height: bytes.readUInt16BE(at + 5) }
  }
  return undefined
}
