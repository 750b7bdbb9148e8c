import { timeCueWords, type TimedWord } from '../../../../shared/captions/timed-words.ts'
import type { ResolvedCaptionStyle } from '../../../../shared/captions/resolved-style.ts'
import type { ManifestCaption } from '../../../../shared/records/clip-manifest.ts'
import { captionFontFamily } from '../../../domain/captions/caption-preview.ts'
import { MIN_CUE_SEC } from './cue-bounds.ts'

/** A caption with more lines is split. */
export const MAX_LINES = 2
const GLYPH_WIDTH = 0.55
const TOLERANCE_SEC = 1e-9
const WORD_TOLERANCE_SEC = 1e-6

export type MeasureText = (text: string) => number

/** Measures text in this style, for a frame of the default height. */
export function textMeasurer(style: ResolvedCaptionStyle): MeasureText {
  const context = document.createElement('canvas').getContext('2d')
  if (context) context.font = `${style.fontWeight} ${style.fontSizePx}px ${captionFontFamily(style)}`
  return (text) => {
    const drawn = style.uppercase ? text.toUpperCase() : text
    return context?.measureText(drawn).width ?? drawn.length * style.fontSizePx * GLYPH_WIDTH
  }
}

/** The indexes of the words at which a new line begins. */
function lineStarts(words: readonly string[], width: number, measure: MeasureText): number[] {
  const starts = [0]
  for (const index of words.keys()) {
    const start = starts.at(-1) ?? 0
    if (index > start && measure(words.slice(start, index + 1).join(' ')) > width) starts.push(index)
  }
  return starts
}

interface Piece {
  firstWord: number
  startSec: number
}

/** Joins pieces that would be shown too briefly with the one before; the first one, with the one after it. */
function joinShortPieces(pieces: readonly Piece[], endSec: number): Piece[] {
  const kept = [...pieces]
  let index = 0
  while (kept.length > 1 && index < kept.length) {
    const lasts = (kept[index + 1]?.startSec ?? endSec) - (kept[index]?.startSec ?? 0)
    if (lasts >= MIN_CUE_SEC - TOLERANCE_SEC) index += 1
    else kept.splice(Math.max(1, index), 1)
  }
  return kept
}

function splitCue(cue: ManifestCaption, width: number, measure: MeasureText): ManifestCaption[] {
  if (cue.text.includes('\n')) return [cue]
  const words = cue.text.split(/\s+/).filter(Boolean)
  const starts = lineStarts(words, width, measure)
  const timed: readonly TimedWord[] = timeCueWords(cue)
  if (starts.length <= MAX_LINES || timed.length !== words.length) return [cue]
  const pieces = starts
    .filter((_, line) => line % MAX_LINES === 0)
    .map((firstWord) => ({ firstWord, startSec: firstWord === 0 ? cue.startSec : (timed[firstWord]?.startSec ?? 0) }))
  const kept = joinShortPieces(pieces, cue.endSec)
  if (kept.length === 1) return [cue]
  return kept.map(({ firstWord, startSec }, index) => {
    const next = kept[index + 1]
    const endSec = next?.startSec ?? cue.endSec
    const heard = cue.words?.filter(
      (word) => word.startSec >= startSec - WORD_TOLERANCE_SEC && word.endSec <= endSec + WORD_TOLERANCE_SEC,
    )
    return {
      startSec,
      endSec,
      text: words.slice(firstWord, next?.firstWord).join(' '),
      ...(heard?.length && { words: heard.map((word) => ({ ...word })) }),
      ...(cue.edited && { edited: true }),
    }
  })
}

/** Splits captions that need too many lines at this width. Line breaks by the player are kept. */
export function reflowCues(cues: readonly ManifestCaption[], width: number, measure: MeasureText) {
  const split = cues.flatMap((cue) => splitCue(cue, width, measure))
  return split.length === cues.length ? cues : split
}
