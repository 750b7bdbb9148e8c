/*
 * Runs the listener with a small script as the speech tool, which notes each start in a file and
 * writes a transcript only when it is kept off the graphics card. That file then shows which
 * attempts were made and in which order. The script exits without an error code, so the failure
 * only shows when the listener finds no JSON to read.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { ffmpegPath } from '../test/clips.ts'
import { createSpeechListener, type SpeechListener } from './speech-listener.ts'

const folder = mkdtempSync(join(tmpdir(), 'kestova-listener-'))
const at = (name: string) => join(folder, name)

/** Ends without a word on a graphics card, as with a poor driver. */
const TOOL = `import { appendFileSync, writeFileSync } from 'node:fs'
const onCard = !process.argv.includes('-ng')
appendFileSync('tries', onCard ? 'card ' : 'processor ')
if (onCard) process.exit()
const line = { text: ' Nice.', offsets: { from: 0, to: 900 } }
writeFileSync(process.argv[process.argv.indexOf('-of') + 1] + '.json', JSON.stringify({ transcription: [{ ...line, tokens: [line] }] }))`

beforeAll(() => {
  writeFileSync(at('tool.ts'), TOOL)
  execFileSync(ffmpegPath, [
    '-v',
    'error',
    '-f',
    'lavfi',
    '-i',
    'sine=d=1',
    '-ar',
    '16000',
    '-ac',
    '1',
    at('voice.wav'),
  ])
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterAll(() => rmSync(folder, { recursive: true }))

async function triesOf(listener: SpeechListener, mayUseCard: boolean) {
  // Emptied before each recording, as the script appends and the tries of an earlier call would be
  // counted again.
  writeFileSync(at('tries'), '')
  const { cues } = await listener.listen({
    wavFile: at('voice.wav'),
    durationSec: 1,
    workFolder: folder,
    language: 'en',
    ffmpegPath,
    toolPath: at('tool.ts'),
    modelPath: at('model.bin'),
    dtwPreset: 'small',
    mayUseCard,
  })
  expect(cues).toMatchObject([{ text: 'Nice.' }])
  return readFileSync(at('tries'), 'utf8').trim()
}

test('where the graphics card fails, the processor listens, from then on at once; beside a game it always does', async () => {
  // One listener serves the first two calls, because it remembers that the card failed. The last
  // call takes a new one, so that only mayUseCard can keep it off the card.
  const listener = createSpeechListener()
  expect(await triesOf(listener, true)).toBe('card processor')
  expect(await triesOf(listener, true)).toBe('processor')
  expect(await triesOf(createSpeechListener(), false)).toBe('processor')
})
