/*
 * Follows a transcript from the tool's raw bytes to finished captions: reading and repairing it,
 * splitting long lines, timing words, moving times back to the recording, dropping noise and
 * fitting captions to the voice. Helpers build the tool's JSON with offsets in milliseconds, while
 * captions count in seconds. The last test covers the prompt of likely words for a game. All input
 * is made in memory, so neither the tool nor a model is needed.
 */
import { expect, test } from 'vitest'
import type { ManifestCaption } from '../../../shared/records/clip-manifest.ts'
import { speechPrompt } from './game-words.ts'
import { FRAME_SEC, measureLoudness } from './loudness.ts'
import {
  cuesOfTranscript,
  dropNoise,
  findUnheardTail,
  readTranscript,
  remapToRecording,
  splitLongLines,
} from './transcript.ts'
import { followVoice } from './word-timing.ts'

/**
 * Offsets are in milliseconds but t_dtw is in hundredths of a second. With the default of -1, the
 * expected times below follow the offsets instead.
 */
const token = (text: string, from: number, to: number, heard = -1) => ({ text, offsets: { from, to }, t_dtw: heard })
const line = (text: string, from: number, to: number, ...tokens: object[]) => ({ text, offsets: { from, to }, tokens })
const read = (...transcription: unknown[]) => readTranscript(Buffer.from(JSON.stringify({ transcription })))

test('a transcript becomes captions with timed words; what is damaged in it is left out', () => {
  const special = token('[_BEG_]', 0, 0)
  const lines = read(
    line(
      ' Nice shot!',
      1000,
      2000,
      special,
      token(' Ni', 1000, 1200),
      token('ce', 1200, 1400),
      token(' shot', 1500, 1900),
      token('!', 1900, 2000),
    ),
    line(' no time', 500, 500),
    'no line',
    { text: 'no offsets' },
  )
  // A piece without a leading space continues the word before it: "ce" stretches "Nice" to 1.4 s,
  // and "!" stretches "shot" to 2 s. The marker in brackets gives no word, and the line from 500
  // to 500 is dropped because it lasts no time.
  expect(cuesOfTranscript(lines)).toEqual([
    {
      startSec: 1,
      endSec: 2,
      text: 'Nice shot!',
      words: [
        { startSec: 1, endSec: 1.4, text: 'Nice' },
        { startSec: 1.5, endSec: 2, text: 'shot!' },
      ],
    },
  ])
  expect(() => readTranscript(Buffer.from('{'))).toThrow('JSON')
})

test('a letter that two pieces share is whole again', () => {
  // In UTF-8 this letter takes two bytes, C3 and A9. The first piece ends after C3 and the second
  // holds A9 alone, so neither can be decoded by itself.
  const [start, end] = [Buffer.from(' caf\u00E9').subarray(0, 5), Buffer.from('\u00E9').subarray(1)]
  // A JavaScript string can't hold half a character, so START and END mark the places where the
  // raw bytes are put in afterwards.
  const text = JSON.stringify({
    transcription: [line(' café', 0, 1000, token('START', 0, 500), token('END', 500, 1000))],
  })
  const [before = '', between = '', after = ''] = text.split(/START|END/)
  const file = Buffer.concat([Buffer.from(before), start, Buffer.from(between), end, Buffer.from(after)])
  expect(cuesOfTranscript(readTranscript(file))[0]?.words?.[0]?.text).toBe('café')
})

test('a line without spaces becomes several, each at its own time', () => {
  const text = '待って後ろに敵がいるよ、早く回復して。'.repeat(4)
  const tokens = Array.from(text, (letter, index) => token(letter, index * 100, index * 100 + 100))
  const cues = cuesOfTranscript(splitLongLines(read(line(text, 0, text.length * 100, ...tokens))))
  // A sentence has 19 characters, so the 76 split into two captions of two sentences each. Three
  // sentences would be 57, more than the 42 of MAX_LINE_CHARS. The second caption starts with
  // letter 38, at 38 × 100 ms = 3.8 s.
  expect(cues.map((cue) => cue.text)).toEqual([text.slice(0, 38), text.slice(38)])
  expect(cues.map(({ startSec }) => startSec)).toEqual([0, 3.8])
})

test('words are timed by how the model listened, and follow one another', () => {
  const lines = read(
    line('oh nice', 0, 3000, token(' oh', 0, 100, 100), token(' nice', 100, 200, 120)),
    line('gg', 1000, 3000, token(' gg', 1000, 1100, 160)),
  )
  const cues = cuesOfTranscript(lines)
  // The first words were heard at 1.0 s and 1.6 s, and their captions start 0.3 s earlier. The
  // first ends where the second begins, so they never overlap, and the last ends 0.5 s after its
  // word was heard.
  expect(cues.map(({ startSec, endSec }) => [startSec, endSec])).toEqual([
    [0.7, 1.3],
    [1.3, 2.1],
  ])
})

test('times of the speech alone are brought back to the recording', () => {
  const segments = [
    { origStartSec: 5, origEndSec: 6, vadStartSec: 0, vadEndSec: 1 },
    { origStartSec: 20, origEndSec: 22, vadStartSec: 1.2, vadEndSec: 3.2 },
  ]
  // Between the stretches, 1.0 to 1.2 s belongs to neither. The first word ends in that gap at
  // 1.05 s and is held to 6 s; the second starts in it at 1.15 s and moves on to 20 s. Its end at
  // 2.2 s lies 1 s into the second stretch, hence 21 s, and the caption ends with it although the
  // line ran to 3.2 s.
  const lines = remapToRecording(read(line('a b', 0, 3200, token(' a', 500, 1050), token(' b', 1150, 2200))), segments)
  expect(cuesOfTranscript(lines)[0]).toMatchObject({
    startSec: 5.5,
    endSec: 21,
    words: [{ endSec: 6 }, { startSec: 20 }],
  })

  const long = [{ origStartSec: 0, origEndSec: 40, vadStartSec: 0, vadEndSec: 40 }]
  // Ten seconds of speech without a caption are reported by the time they start; half a second is
  // let pass.
  expect(findUnheardTail([{ startSec: 0, endSec: 30, text: 'gg' }], long)).toBe(30)
  expect(findUnheardTail([{ startSec: 0, endSec: 39.5, text: 'gg' }], long)).toBeUndefined()
})

const cue = (startSec: number, endSec: number, text: string): ManifestCaption => ({ startSec, endSec, text })

test('sounds that are described and lines that the model repeats are left out', () => {
  const said = ['[music]', 'gg', 'gg', 'gg', 'thank you so much', 'Thank you so much.', '(sighs) wow'].map(
    (text, index) => cue(index, index + 1, text),
  )
  // Two of the three "gg" stay, but the longer line goes at its first repeat, even with another
  // capital and a full stop. A described sound is dropped only when nothing else is said in the
  // line.
  expect(dropNoise(said).map(({ text }) => text)).toEqual(['gg', 'gg', 'thank you so much', '(sighs) wow'])
})

/** Silence with a voice in these stretches. */
const voice = (lengthSec: number, ...spoken: [from: number, to: number][]) =>
  measureLoudness(
    Array.from({ length: Math.round(lengthSec / FRAME_SEC) }, (_, frame) =>
      spoken.some(([from, to]) => frame * FRAME_SEC >= from - 1e-6 && frame * FRAME_SEC < to - 1e-6) ? 5000 : 10,
    ),
  )

test('captions come with the voice and go when it stops', () => {
  const words = [cue(1.1, 1.5, 'nice'), cue(5, 5.4, 'shot')]
  const heard = [{ ...cue(1.1, 9, 'nice shot'), words }]
  // The one long line splits at the silence. Each part starts with the voice, at 1 and 4.9 s, and
  // stays 0.3 s after it stops: 1.5 becomes 1.8, and 5.5 becomes 5.8.
  const timed = followVoice(heard, voice(10, [1, 1.5], [4.9, 5.5]), { clipEndSec: 10, hasWordTimes: true })
  const shown = timed.map(({ startSec, endSec, text }) => [
    Number(startSec.toFixed(2)),
    Number(endSec.toFixed(2)),
    text,
  ])
  expect(shown).toEqual([
    [1, 1.8, 'nice'],
    [4.9, 5.8, 'shot'],
  ])

  const loose = [{ ...cue(1, 6, 'gg'), words: [cue(1, 6, 'gg')] }]
  const [shortened] = followVoice(loose, voice(10, [1, 2]), { clipEndSec: 10, hasWordTimes: false })
  // The word ends with the voice at 2 s, while its caption stays until 2.3 s.
  expect(shortened).toMatchObject({ startSec: 1, endSec: 2.3, words: [{ endSec: 2 }] })
})

test.each([
  ['Counter-Strike 2™', 'Counter-Strike 2. AWP, AK, M4, '],
  ['Call of Duty: Black Ops 6', 'Call of Duty: Black Ops 6. UAV, '],
  ['Solitaire', undefined],
])('what may be said in %s', (game, start) => {
  const prompt = speechPrompt(game)
  // Without an expected start, slice takes the whole prompt, so a game without known words passes
  // only if it has no prompt at all.
  expect(prompt?.slice(0, start?.length)).toBe(start)
  expect(prompt?.length ?? 0).toBeLessThanOrEqual(440)
  expect(prompt?.endsWith('.') ?? true).toBe(true)
})
