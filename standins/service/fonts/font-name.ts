/**
 * Reads the family name straight from the bytes of a font file. The signature is checked first,
 * then the font's directory leads to the name table, whose records are searched. Offsets come from
 * the file itself, so reads beyond the end are expected and mean a damaged font.
 */
const FAMILY_NAME = 1
const TYPOGRAPHIC_FAMILY_NAME = 16

/** The family name that a TrueType or OpenType font contains; '' if there is none, undefined if this isn't a font. */
export function familyNameOf(font: Buffer): string | undefined {
  const signature = font.subarray(0, 4).toString('latin1')
  if (!['\0\u0001\0\0', 'OTTO', 'true'].includes(signature)) return undefined
  try {
    const table = findTable(font, 'name')
    return table && readName(table)
  } catch (error) {
    if (error instanceof RangeError) return undefined // an offset beyond the end, so the font is damaged
    throw error
  }
}

function findTable(font: Buffer, tag: string): Buffer | undefined {
  const count = font.readUInt16BE(4)
  for (let entry = 12; entry < 12 + count * 16; entry += 16) {
    if (font.toString('latin1', entry, entry + 4) !== tag) continue
    const start = font.readUInt32BE(entry + 8)
    // Buffer.subarray cuts off at the end of the file instead of throwing; a later read in the
    // short table then throws the RangeError.
    return font.subarray(start, start + font.readUInt32BE(entry + 12))
  }
  return undefined
}

function readName(table: Buffer): string {
  const count = table.readUInt16BE(2)
  const texts = table.readUInt16BE(4)
  let family = ''
  for (let entry = 6; entry < 6 + count * 12; entry += 12) {
    const [platform, name] = [table.readUInt16BE(entry), table.readUInt16BE(entry + 6)]
    if (name !== FAMILY_NAME && name !== TYPOGRAPHIC_FAMILY_NAME) continue
    const start = texts + table.readUInt16BE(entry + 10)
    // Copied because swap16 changes bytes in place and would otherwise alter the caller's font.
    // The swap is needed as Node decodes only little-endian UTF-16, and it throws on an odd
    // length.
    const bytes = Buffer.from(table.subarray(start, start + table.readUInt16BE(entry + 8)))
    const isWide = platform !== 1 && bytes.length % 2 === 0
    const text = (isWide ? bytes.swap16().toString('utf16le') : bytes.toString('latin1')).trim()
    // The typographic name wins wherever it stands, so the search ends here. A plain family name
    // is only remembered, the first non-empty one being kept.
    if (name === TYPOGRAPHIC_FAMILY_NAME && text) return text
    family ||= text
  }
  return family
}
