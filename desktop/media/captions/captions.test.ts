/*
 * Holds the caption code to exact results, from the checks on edited cues to the lines of the
 * subtitle file and the peaks of a waveform. Most tests call plain functions and compare whole
 * strings or objects, so a change of one digit in a tag or a time shows up. The cases for
 * animation tags use numbers that follow from the limits in `animationTiming`. Only the last test
 * runs the media tool; it works in a temporary folder that is removed at the end.
 */
import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import type { CaptionStyle } from '../../../shared/captions/caption-style.ts'
import { resolveCaptionStyle } from '../../../shared/captions/resolved-style.ts'
import { dialogueLines } from './ass-dialogue.ts'
import { assColour, assFontFor, assOverrideColour, assTime, escapeAssText } from './ass-text.ts'
import { clampCuesToClip, findCoveringCaption, reuseStoredWords, validateCues } from './caption-cues.ts'
import { captionDocument } from './caption-document.ts'
import { captionedCopyPath, captionRenderSize } from './caption-files.ts'
import { ffmpegPath, makeClip } from '../test/clips.ts'
import { createWaveforms } from './waveform.ts'

test('colours, times, texts and fonts as a subtitle file has them', () => {
  // A subtitle colour is written as transparency, blue, green, red. Half opacity gives 80, and an
  // opacity of 2 is cut to 1, which gives 00.
  expect([assColour('#ff8800', 0.5), assColour('#ff8800', 2)]).toEqual(['&H800088FF', '&H000088FF'])
  expect(assOverrideColour('#2CDDB9')).toBe('&HB9DD2C&')
  expect(() => assColour('#F80')).toThrow('caption colour must be #RRGGBB, got #F80')
  // Times are rounded to hundredths before they are split up, so 59.999 becomes a full minute and
  // not 60 seconds. A negative time becomes zero.
  expect([3725.456, -1, 59.999].map(assTime)).toEqual(['1:02:05.46', '0:00:00.00', '0:01:00.00'])
  expect(escapeAssText(' a{b}\\c\r\n d')).toBe(String.raw`\ha\{b\}c\N d`)
  // Between the two characters goes a space of size 0.1, too small to be seen, and `{\fs}` then
  // returns to the size of the style.
  expect(escapeAssText('神技')).toBe(String.raw`神{\fs0.1} {\fs}技`)
  // A weight of 600 sets the bold flag on the family itself, while 500 becomes a part of the name.
  expect([assFontFor('Roboto', 600), assFontFor('Inter', 500)]).toEqual([
    { name: 'Roboto', bold: true },
    { name: 'Inter Medium', bold: false },
  ])
  // Both sizes come out 1080 high: 1280 × 1080 / 720 is 1920, and 1080 × 1080 / 1920 is 607.5,
  // rounded to 608.
  expect(
    [
      { width: 1280, height: 720 },
      { width: 1080, height: 1920 },
    ].map((size) => captionRenderSize(size).width),
  ).toEqual([1920, 608])
  // The last extension alone is split off, so the dot inside the name stays.
  expect(captionedCopyPath(join('clips', 'a.b.mp4'))).toBe(join('clips', 'a.b-captioned.mp4'))
})

// On a 1920 × 1080 picture an offset of -0.1 moves the middle from 960 to 768. A pop wants 160 ms
// but gets the 100 ms that the piece lasts. A fade must come and go within 200 ms, so each way has
// 100 instead of 150. A rise has a whole second, and keeps its full 200 ms both ways.
test.each<[CaptionStyle, number, string]>([
  [{}, 100, ''],
  [{ offsetXPercent: -0.1 }, 100, String.raw`{\pos(768,972)}`],
  [{ animation: 'pop' }, 10, String.raw`{\fscx70\fscy70\t(0,60,\fscx110\fscy110)\t(60,100,\fscx100\fscy100)}`],
  [{ animation: 'fade' }, 20, String.raw`{\fad(100,100)}`],
  [{ animation: 'rise', align: 'left' }, 100, String.raw`{\move(192,1002,192,972,0,200)\fad(200,200)}`],
])('a line that is %o for %i hundredths', (change, end, tags) => {
  // The piece is first and last at once, so an animation with an exit has to share the length
  // between both ends.
  const piece = { start: 0, end, isFirst: true, isLast: true }
  const layers = [{ name: 'Kestova', layer: 0, blur: 0 }]
  const [line] = dialogueLines(
    resolveCaptionStyle({ fontSizePx: 60, ...change }),
    { width: 1920, height: 1080 },
    piece,
    'gg',
    layers,
  )
  expect(line).toBe(`Dialogue: 0,0:00:00.00,${assTime(end / 100)},Kestova,,0,0,0,,${tags}gg`)
})

test('words and captions that the host timed are known again', () => {
  const words = ['nice', 'shot'].map((text, i) => ({ text, startSec: i, endSec: i + 1 }))
  const caption = { startSec: 0, endSec: 3, text: 'oh nice  shot', words }
  // The caption says more than the cue and has two spaces between the words; neither keeps the
  // word times from being found.
  expect(reuseStoredWords(words, { startSec: 0, endSec: 2, text: 'nice shot' }, [caption])).toEqual(words)
  expect(reuseStoredWords(words, { startSec: 0, endSec: 2, text: 'nice shots' }, [caption])).toBeUndefined()
  // An end that lies 4 ms past the caption still counts as covered. `toBe` asks for the same
  // object, not a copy.
  expect(findCoveringCaption([caption], { startSec: 0, endSec: 3.004, text: 'nice shot' })).toBe(caption)
  // Both words occur in the caption, but not next to each other.
  expect(findCoveringCaption([caption], { startSec: 0, endSec: 2, text: 'oh shot' })).toBeUndefined()
})

test('a line is drawn anew for each word that lights up, and what it holds stays text', () => {
  // The word starts half a second after its cue, so the cue falls into two pieces: 1 to 1.5
  // without a highlight, and 1.5 to 2 with one.
  const words = [{ startSec: 1.5, endSec: 2, text: 'gg' }]
  // The second cue brings no word times, yet its one word is highlighted from start to end. Its
  // text looks like a tag that would move the line, and must come out with escaped braces.
  const cues = [
    { startSec: 1, endSec: 2, text: 'gg', words },
    { startSec: 3, endSec: 4, text: '{\\an8}Über' },
  ]
  const style = resolveCaptionStyle({ karaoke: true, uppercase: true })
  const lines = captionDocument(cues, style, { width: 1280, height: 720 }).split('\n')
  expect(lines).toContain('PlayResX: 1920')
  expect(lines.filter((line) => line.startsWith('Dialogue'))).toEqual([
    'Dialogue: 0,0:00:01.00,0:00:01.50,Kestova,,0,0,0,,GG',
    String.raw`Dialogue: 0,0:00:01.50,0:00:02.00,Kestova,,0,0,0,,{\1c&HB9DD2C&}GG{\1c&HFFFFFF&}`,
    String.raw`Dialogue: 0,0:00:03.00,0:00:04.00,Kestova,,0,0,0,,{\1c&HB9DD2C&}\{AN8\}ÜBER{\1c&HFFFFFF&}`,
  ])
})

const cue = (startSec: number, endSec: number, text = 'gg') => ({ startSec, endSec, text })
/**
 * Too long for a new cue, but accepted in a cue whose stored version already has this text.
 */
const LONG = 'x'.repeat(121)

// The stored cues are 9 to 9.05 and 11 to 14, and the clip lasts 20 seconds. Cues are put in order
// of their start, and one that overlaps its predecessor begins where that one ends. An overlap of
// 4 ms is left alone.
test.each<[string, unknown[], object]>([
  ['a cue that reaches past the end', [cue(18, 25)], [{ startSec: 18, endSec: 20, edited: true }]],
  ['one dragged into its neighbour', [cue(5, 7), cue(4, 6)], [cue(4, 6), { startSec: 6, endSec: 7 }]],
  ['one dragged over its neighbour', [cue(4, 6), cue(4.5, 5.5)], [cue(4, 6), { startSec: 6, endSec: 7 }]],
  ['times that differ by a rounding', [cue(1, 2.004), cue(2, 3)], [cue(1, 2.004), cue(2, 3)]],
  ['a stored cue that is too short', [cue(9, 9.05)], []],
  ['a stored cue that is too long to be typed', [cue(12, 14, LONG)], [cue(12, 14, LONG)]],
])('%s', (_, sent, cues) => {
  // `toMatchObject` compares the named fields only, so a cue may also carry `edited` without
  // failing here.
  expect(validateCues(sent, [cue(9, 9.05), cue(11, 14, LONG)], 20)).toMatchObject({ ok: true, cues })
})

// The 2001 entries are all undefined and still give `too-many-cues`, so the count is checked
// before any cue. The cue of 50 ms is refused here because it isn't among the stored ones, unlike
// in the table above.
test.each<[unknown, object]>([
  ['cues', { reason: 'not-an-array' }],
  [Array.from({ length: 2001 }), { reason: 'too-many-cues' }],
  [[cue(1, 2), cue(3, 3.05)], { reason: 'bad-cue', index: 1 }],
  [[cue(1, Number.NaN)], { reason: 'bad-cue', index: 0 }],
  [[cue(1, 2, LONG)], { reason: 'text-too-long', index: 0 }],
])('cues that cannot be stored: %#', (sent, problem) => {
  expect(validateCues(sent, [], 20)).toEqual({ ok: false, ...problem })
})

test('only what the player changed is marked as edited, and a piece of a line keeps its word times', () => {
  const words = [cue(1, 1.5, 'nice'), cue(2, 2.5, 'shot')]
  const stored = [{ ...cue(1, 3, 'nice shot'), words }]
  const edit = (...cues: object[]) => validateCues(cues, stored, 20)
  // The fallback is there for the type checker; the stored cue exists.
  expect(edit(stored[0] ?? {})).toEqual({ ok: true, cues: stored })
  expect(edit({ ...cue(1, 2, 'nice'), words: [words[0]] })).toEqual({
    ok: true,
    cues: [{ ...cue(1, 2, 'nice'), words: [words[0]] }],
  })
  // One changed letter is enough to drop the word times, as they no longer belong to the text.
  expect(edit({ ...cue(1, 3, 'mice shot'), words })).toEqual({
    ok: true,
    cues: [{ ...cue(1, 3, 'mice shot'), edited: true }],
  })
})

test('a transcript is cut to its clip, words included', () => {
  const heard = { ...cue(18, 22, 'too late'), words: [cue(18, 19, 'too'), cue(21, 22, 'late')] }
  // The cue from 30 to 31 lies outside the clip and goes. The other is cut at 20 and loses the
  // word that starts at 21, but its text stays whole.
  expect(clampCuesToClip([cue(30, 31), heard], 20)).toEqual([
    { ...cue(18, 20, 'too late'), words: [cue(18, 19, 'too')] },
  ])
})

const folder = mkdtempSync(join(tmpdir(), 'kestova-wave-'))
afterAll(() => rmSync(folder, { recursive: true, force: true }))

test('a waveform has 240 peaks, and none for a clip without sound', async () => {
  const { extractWaveform } = createWaveforms({ workFolder: join(folder, 'work') })
  const peaks = await extractWaveform(ffmpegPath, makeClip(join(folder, 'clip.mp4')), 2)
  expect(peaks).toHaveLength(240)
  // Peaks are relative to the loudest one, which is therefore exactly 1. The first and last five
  // are left out of the check for an even loudness.
  expect([Math.max(...peaks), Math.min(...peaks.slice(5, 235)) > 0.8]).toEqual([1, true])
  writeFileSync(join(folder, 'text.mp4'), 'text')
  // The first file exists but holds no film, so the tool fails; the second already ends at `stat`.
  for (const clip of ['text.mp4', 'missing.mp4'])
    expect(await extractWaveform(ffmpegPath, join(folder, clip), 2)).toEqual([])
  // The raw sound is deleted after a failure too.
  expect(readdirSync(join(folder, 'work'))).toEqual([])
})
