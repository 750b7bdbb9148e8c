import { markLineBreaks } from '../../../shared/captions/line-breaks.ts'
import { CAPTION_FRAME_HEIGHT, captionBoxPadding } from '../../../shared/captions/caption-effects.ts'
import type { ResolvedCaptionStyle } from '../../../shared/captions/resolved-style.ts'
import { timeCueWords } from '../../../shared/captions/timed-words.ts'
import type { ManifestCaption } from '../../../shared/records/clip-manifest.ts'
import { captionTextStyle, hexToRgba } from './caption-preview.ts'

/** Keeps a line's height for a caption that is still empty. */
const ZERO_WIDTH_SPACE = '\u200B'
/** The browser tells widths in whole pixels. */
const ROUNDING_PX = 1

/** Makes the letters smaller if the longest word, which never breaks, would stick out of the caption's box. */
function fitLongestWord(element: HTMLElement, style: ResolvedCaptionStyle) {
  const padding = style.look.includes('box') ? 2 * captionBoxPadding(style).horizontal : 0
  const room = (element.parentElement?.clientWidth ?? 0) - padding - ROUNDING_PX
  const width = element.offsetWidth - padding
  if (room > 0 && width > room + ROUNDING_PX) element.style.fontSize = `${(style.fontSizePx * room) / width}px`
}

/** The text in its colours: the word that is being spoken can have one of its own. */
function partsOf(cue: ManifestCaption, style: ResolvedCaptionStyle, spokenWord: number) {
  const words = style.karaoke ? timeCueWords(cue) : []
  if (words.length === 0) return [{ text: cue.text || ZERO_WIDTH_SPACE, color: '' }]
  return words.map(({ text, separator }, index) => ({
    text: text + separator,
    color: index === spokenWord ? hexToRgba(style.karaokeColor, style.colorOpacity) : '',
  }))
}

/**
 * Writes a caption into an element, in the sizes of the usual frame. The same function is used for the pictures that
 * are drawn into clips, so all styles are inline.
 */
export function writeCaption(
  element: HTMLElement,
  cue: ManifestCaption,
  style: ResolvedCaptionStyle,
  spokenWord = -1,
): void {
  const words = document.createElement('span')
  for (const { text, color } of partsOf(cue, style, spokenWord)) {
    const part = document.createElement('span')
    part.textContent = markLineBreaks(text)
    part.style.color = color
    words.append(part)
  }
  element.replaceChildren(words)
  element.removeAttribute('style')
  Object.assign(element.style, captionTextStyle(style, CAPTION_FRAME_HEIGHT))
  fitLongestWord(element, style)
  // Text with several lines takes the full width, but a visible box around it must end with its longest line.
  if (style.look.includes('box'))
    element.style.width = `${words.offsetWidth + ROUNDING_PX + 2 * captionBoxPadding(style).horizontal}px`
}
