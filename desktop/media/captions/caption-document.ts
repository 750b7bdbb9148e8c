import {
  CAPTION_LINE_HEIGHT,
  captionBoxPadding,
  captionEffectStrengths,
  type ResolvedCaptionStyle,
} from '../../../shared/captions/resolved-style.ts'
import { timeCueWords } from '../../../shared/captions/timed-words.ts'
import type { ManifestCaption } from '../../../shared/records/clip-manifest.ts'
import type { Size } from '../composition/checks.ts'
import { decimal } from '../tool/arg-list.ts'
import { captionMargins, type CaptionLayerStyle, type CaptionPiece, dialogueLines } from './ass-dialogue.ts'
import { assAlignment, assColour, assFontFor, assOverrideColour, escapeAssText } from './ass-text.ts'
import { captionRenderSize } from './caption-files.ts'

/** How the renderer draws around letters: along them, or one rectangle behind them all. */
const BORDERS = { letters: 1, box: 4 } as const

interface DrawnLayer extends CaptionLayerStyle {
  border: keyof typeof BORDERS
  outline: number
  shadow: number
  outlineColour: string
  backColour: string
}

const BLACK = assColour('#000000')
/** No lines through or under the letters, nothing stretched, spaced out or turned. */
const NOT_STRETCHED = '0,0,100,100,0,0'
const flag = (on: boolean) => (on ? -1 : 0)
const hundredths = (sec: number) => Math.max(0, Math.round(sec * 100))
const STYLE_FORMAT =
  'Format: Name, Fontname, Fontsize, PrimaryColour, SecondaryColour, OutlineColour, BackColour, Bold, Italic, Underline, StrikeOut, ScaleX, ScaleY, Spacing, Angle, BorderStyle, Outline, Shadow, Alignment, MarginL, MarginR, MarginV, Encoding'
const EVENT_FORMAT = 'Format: Layer, Start, End, Style, Name, MarginL, MarginR, MarginV, Effect, Text'

/** The layers that make up a style's look, from the lowest; the highest draws the letters themselves. */
function layersOf(style: ResolvedCaptionStyle): DrawnLayer[] {
  const { look, color, outlineColor, backgroundColor } = style
  const { outlineWidth, shadowOffset, boxOpacity, glowWidth, glowOpacity } = captionEffectStrengths(style)
  const plain = { border: 'letters', outline: 0, shadow: 0, outlineColour: BLACK, backColour: BLACK, blur: 0 } as const
  const layers: Omit<DrawnLayer, 'name' | 'layer'>[] = []
  if (look.includes('box')) {
    const backColour = assColour(backgroundColor, boxOpacity)
    layers.push({
      ...plain,
      border: 'box',
      backColour,
      box: { ...captionBoxPadding(style), alpha: backColour.slice(2, 4) },
    })
  }
  if (look.includes('glow'))
    layers.push({ ...plain, outline: glowWidth, outlineColour: assColour(color, glowOpacity), blur: glowWidth })
  if (look.includes('outline') || look.includes('shadow') || layers.length === 0)
    layers.push({ ...plain, outline: outlineWidth, shadow: shadowOffset, outlineColour: assColour(outlineColor) })
  return layers.map((layer, index) => ({
    ...layer,
    layer: index,
    name: index === layers.length - 1 ? 'Kestova' : `Kestova${index + 1}`,
  }))
}

function styleLine(style: ResolvedCaptionStyle, frame: Size, layer: DrawnLayer, hasLetters: boolean): string {
  const font = assFontFor(style.fontFamily, style.fontWeight)
  const letters = assColour(style.color, hasLetters ? style.colorOpacity : 0)
  const { side, edge } = captionMargins(style, frame)
  return `Style: ${[
    layer.name,
    font.name,
    decimal(style.fontSizePx * CAPTION_LINE_HEIGHT, 2),
    letters,
    letters,
    layer.outlineColour,
    layer.backColour,
    flag(font.bold),
    flag(style.italic),
    NOT_STRETCHED,
    BORDERS[layer.border],
    decimal(layer.outline, 2),
    decimal(layer.shadow, 2),
    assAlignment(style.position, style.align),
    side,
    side,
    edge,
    1,
  ].join()}`
}

/** A caption's stretches of time, each with the line as it then looks. */
function piecesOf(cue: ManifestCaption, style: ResolvedCaptionStyle): (CaptionPiece & { text: string })[] {
  const [start, end] = [hundredths(cue.startSec), hundredths(cue.endSec)]
  const cased = (text: string) => escapeAssText(style.uppercase ? text.toUpperCase() : text)
  const pieces: { start: number; end: number; text: string }[] = []
  const words = style.karaoke ? timeCueWords(cue) : []

  const lineWith = (spoken?: number) =>
    words.length === 0
      ? cased(cue.text)
      : words
          .map(({ text, separator }, index) => {
            const word = cased(text)
            const space = separator.replaceAll(/\r\n|\r|\n/g, String.raw`\N`)
            if (index !== spoken) return word + space
            const [from, to] = [style.karaokeColor, style.color].map((color) => `{\\1c${assOverrideColour(color)}}`)
            return `${from}${word}${to}${space}`
          })
          .join('')

  let reached = start
  const add = (until: number, spoken?: number) => {
    const to = Math.min(end, until)
    if (to <= reached) return
    pieces.push({ start: reached, end: to, text: lineWith(spoken) })
    reached = to
  }
  for (const [index, word] of words.entries()) {
    add(hundredths(word.startSec))
    add(hundredths(word.endSec), index)
  }
  add(end)
  return pieces.map((piece, index) => ({ ...piece, isFirst: index === 0, isLast: index === pieces.length - 1 }))
}

const isShown = ({ startSec, endSec, text }: ManifestCaption) =>
  Number.isFinite(startSec) && Number.isFinite(endSec) && endSec > startSec && text.trim() !== ''

/** The subtitle file that draws captions into a picture of this size. */
export function captionDocument(cues: readonly ManifestCaption[], style: ResolvedCaptionStyle, picture: Size): string {
  for (const [side, length] of Object.entries(picture))
    if (!(length > 0 && Number.isFinite(length)))
      throw new RangeError(`caption frame ${side} must be a positive number`)
  const frame = captionRenderSize(picture)
  const layers = layersOf(style)
  const shown = cues.filter(isShown).toSorted((a, b) => a.startSec - b.startSec || a.endSec - b.endSec)
  return [
    '[Script Info]',
    '; Generated by Kestova — do not edit; the clip manifest is the source of truth.',
    'ScriptType: v4.00+',
    `PlayResX: ${frame.width}`,
    `PlayResY: ${frame.height}`,
    'ScaledBorderAndShadow: yes',
    'WrapStyle: 1', // lines break where a page breaks them
    'Kerning: yes', // letters stand as close as on a page
    'YCbCr Matrix: TV.709',
    '',
    '[V4+ Styles]',
    STYLE_FORMAT,
    ...layers.map((layer, index) => styleLine(style, frame, layer, index === layers.length - 1)),
    '',
    '[Events]',
    EVENT_FORMAT,
    ...shown.flatMap((cue) =>
      piecesOf(cue, style).flatMap((piece) => dialogueLines(style, frame, piece, piece.text, layers)),
    ),
    '',
  ].join('\n')
}
