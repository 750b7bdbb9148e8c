/*
 * Rebuilds a plain font file from a WOFF file: it reads the list of tables, unpacks each one, and
 * writes a new header and list in front of them. The order of the tables and their checksums are
 * taken over as they are.
 */
import { inflateSync } from 'node:zlib'

const WOFF = 0x774f4646
const WOFF_HEADER = 44
const WOFF_ENTRY = 20
const FONT_HEADER = 12
const FONT_ENTRY = 16

const padded = (size: number) => Math.ceil(size / 4) * 4

/** Unpacks a web font into the plain font file that programs outside of browsers read. */
export function fontFromWoff(woff: Buffer): Buffer {
  if (woff.readUInt32BE(0) !== WOFF) throw new TypeError('this is no web font')
  const count = woff.readUInt16BE(12)
  const tables = Array.from({ length: count }, (_, index) => {
    const entry = WOFF_HEADER + index * WOFF_ENTRY
    const [start, packed, size] = [4, 8, 12].map((at) => woff.readUInt32BE(entry + at)) as [number, number, number]
    const bytes = woff.subarray(start, start + packed)
    // Tables that packing would not make smaller are stored as they are, with equal sizes.
    return {
      tag: woff.subarray(entry, entry + 4),
      checksum: woff.subarray(entry + 16, entry + 20),
      bytes: packed < size ? inflateSync(bytes) : bytes,
    }
  })

  const head = Buffer.alloc(FONT_HEADER + count * FONT_ENTRY)
  // These search fields depend on the largest power of two within the count: ten tables give 3
  // steps, a range of 128 and a rest of 32.
  const steps = Math.floor(Math.log2(count))
  woff.copy(head, 0, 4, 8) // which kind of outlines it has
  head.writeUInt16BE(count, 4)
  head.writeUInt16BE(FONT_ENTRY * 2 ** steps, 6)
  head.writeUInt16BE(steps, 8)
  head.writeUInt16BE(FONT_ENTRY * (count - 2 ** steps), 10)
  let end = head.length
  const bodies = tables.map(({ tag, checksum, bytes }, index) => {
    const entry = FONT_HEADER + index * FONT_ENTRY
    tag.copy(head, entry)
    checksum.copy(head, entry + 4)
    head.writeUInt32BE(end, entry + 8)
    // The list has the true length, while `end` moves on by the padded one.
    head.writeUInt32BE(bytes.length, entry + 12)
    end += padded(bytes.length)
    // The larger total makes `concat` fill the rest with zeros.
    return Buffer.concat([bytes], padded(bytes.length))
  })
  return Buffer.concat([head, ...bodies])
}
