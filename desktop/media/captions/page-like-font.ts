import { CAPTION_LINE_HEIGHT } from '../../../shared/captions/caption-effects.ts'

const FONT_HEADER = 12
const FONT_ENTRY = 16
const USES_TYPOGRAPHIC_METRICS = 1 << 7

/**
 * Changes a font so that the media tool draws text like a web page. For the tool, the font size is the height of a
 * whole line, which differs from font to font. In the changed copy a line is always `CAPTION_LINE_HEIGHT` high, with
 * the letters where a page puts them.
 */
export function pageLikeFont(font: Buffer): Buffer {
  const copy = Buffer.from(font)
  const tables = new Map(
    Array.from({ length: copy.readUInt16BE(4) }, (_, index) => {
      const entry = FONT_HEADER + index * FONT_ENTRY
      return [copy.toString('latin1', entry, entry + 4), copy.readUInt32BE(entry + 8)]
    }),
  )
  const [head, hhea, os2] = [tables.get('head'), tables.get('hhea'), tables.get('OS/2')]
  if (head === undefined || hhea === undefined || os2 === undefined) throw new TypeError('this is no whole font')

  const unit = copy.readUInt16BE(head + 18)
  const isTypographic = copy.readUInt16BE(os2 + 62) & USES_TYPOGRAPHIC_METRICS
  const above = copy.readInt16BE(isTypographic ? os2 + 68 : hhea + 4)
  const below = -copy.readInt16BE(isTypographic ? os2 + 70 : hhea + 6)
  const spare = unit * CAPTION_LINE_HEIGHT - above - below
  const ascent = Math.round(above + spare / 2)
  const descent = Math.round(unit * CAPTION_LINE_HEIGHT) - ascent
  for (const table of [hhea + 4, os2 + 68]) {
    copy.writeInt16BE(ascent, table)
    copy.writeInt16BE(-descent, table + 2)
    copy.writeInt16BE(0, table + 4) // no gap between lines
  }
  copy.writeUInt16BE(ascent, os2 + 74)
  copy.writeUInt16BE(Math.max(0, descent), os2 + 76)
  return copy
}
