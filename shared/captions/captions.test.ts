/*
 * Checks the caption helpers on small inputs: stored styles filled in to whole ones, effect
 * strengths, the timing of words, and the marks where a line may break. Each test calls one stage
 * by itself, except that the strengths are worked out from a resolved style.
 */
import { expect, test } from 'vitest'
import type { CaptionStyle } from './caption-style.ts'
import { captionEffectStrengths } from './caption-effects.ts'
import { resolveCaptionStyle } from './resolved-style.ts'
import { LINE_BREAK, markLineBreaks } from './line-breaks.ts'
import { timeCueWords } from './timed-words.ts'

// Each row holds only the fields that matter, since toMatchObject ignores the rest. The boxed row
// ends with no effects because its background is 0 and that preset has neither outline width nor
// shadow to fall back on.
test.each<[string, CaptionStyle | undefined, Partial<ReturnType<typeof resolveCaptionStyle>>]>([
  ['nothing', undefined, { fontSizePx: 64, look: ['outline', 'shadow'] }],
  ['a former preset', { preset: 'topline' } as unknown as CaptionStyle, { fontFamily: 'Inter', look: ['shadow'] }],
  ['a background without a look', { backgroundOpacity: 0.5 }, { look: ['box', 'shadow'] }],
  ['a look by name', { look: 'glow', shadowPx: 3 }, { look: ['glow'] }],
  ['a box without its background', { preset: 'boxed', backgroundOpacity: 0 }, { look: [] }],
  ['values that are not allowed', { fontSizePx: 401, maxWordsPerLine: 2.5 }, { fontSizePx: 64, maxWordsPerLine: 0 }],
])('%s becomes a whole style', (_, stored, expected) => {
  expect(resolveCaptionStyle(stored)).toMatchObject(expected)
})

// The outline is 5 px wide by preset, so half the intensity gives 2.5, and the glow gets 5. No
// shadow is among the effects, hence the offset of 0.
test('a glow beside an outline is twice as wide, and both follow the intensity', () => {
  const style = resolveCaptionStyle({ look: ['outline', 'glow'], lookIntensity: 0.5 })
  expect(captionEffectStrengths(style)).toMatchObject({ outlineWidth: 2.5, glowWidth: 5, shadowOffset: 0 })
})

// Matching ignores case and punctuation, so “Nice,” takes the time of “nice”. “clean” was not
// heard and fills the gap from 1.4 to 1.5. Without heard words, equal lengths get equal halves,
// and the three spaces survive as the separator.
test('words keep the times at which they were heard; the others share what is left', () => {
  const words = [
    { text: 'nice', startSec: 1, endSec: 1.4 },
    { text: 'shot', startSec: 1.5, endSec: 1.9 },
  ]
  expect(timeCueWords({ startSec: 1, endSec: 2, text: 'Nice, clean shot!', words })).toEqual([
    { text: 'Nice,', separator: ' ', startSec: 1, endSec: 1.4 },
    { text: 'clean', separator: ' ', startSec: 1.4, endSec: 1.5 },
    { text: 'shot!', separator: '', startSec: 1.5, endSec: 1.9 },
  ])
  expect(timeCueWords({ startSec: 0, endSec: 2, text: 'gg   wp' })).toEqual([
    { text: 'gg', separator: '   ', startSec: 0, endSec: 1 },
    { text: 'wp', separator: '', startSec: 1, endSec: 2 },
  ])
})

// No break may come before a comma, a closing bracket or a small kana, nor after an opening
// bracket. Korean puts spaces between words, so its text gets no marks.
test.each([
  ['神プレイ、「やった」 gg!', '神|プ|レ|イ、|「やっ|た」 gg!'],
  ['Nice shot, 친구!', 'Nice shot, 친구!'],
])('%s may go on in a new line', (text, expected) => {
  expect(markLineBreaks(text).replaceAll(LINE_BREAK, '|')).toBe(expected)
})
