/*
 * Runs the speech tool and the model downloads for real, with processes, files and a local HTTP
 * server that plays the publisher and counts its requests. The server sends its answer in two
 * parts, so that a test can cancel a download midway. What the tests write goes below one
 * temporary folder, with a subfolder for each download test, and is removed at the end.
 */
import { execFileSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { createSpeechModels, type SpeechModel } from './speech-models.ts'
import { parseVadSegment, runWhisper } from './speech-to-text.ts'
import { createSpeechTool } from './speech-tool.ts'
import { ffmpegPath } from '../test/clips.ts'
import { LINES, writeSpeechModel } from '../test/speech-model.ts'

/**
 * Making the tool from its source takes minutes, far beyond the 5 seconds that Vitest allows a
 * test by default.
 */
const BUILD_MS = 15 * 60_000
const folder = mkdtempSync(join(tmpdir(), 'kestova-speech-'))
const at = (name: string) => join(folder, name)
const served = Buffer.alloc(3_000_000, 'model')
let requests = 0
let server: Server
let baseUrl: string

beforeAll(async () => {
  server = createServer((_, response) => {
    requests++
    response.write(served.subarray(0, 1000))
    // The first 1000 bytes leave at once and the other 2,999,000 after 100 ms, so a signal of 30
    // ms fires while the download is under way.
    setTimeout(() => response.end(served.subarray(1000)), 100)
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  baseUrl = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
})
afterAll(() => {
  server.close()
  rmSync(folder, { recursive: true, force: true })
})

const model: SpeechModel = {
  id: 'small',
  file: 'ggml-test.bin',
  bytes: served.length,
  sha256: createHash('sha256').update(served).digest('hex'),
  dtwPreset: 'small',
}

test('the speech tool is made once and writes what it hears', { timeout: BUILD_MS }, async () => {
  const tool = createSpeechTool()
  expect(tool.hasWhisperTool()).toBe(true)
  const toolPath = await tool.ensureWhisperTool()
  expect(tool.whisperToolPath()).toBe(toolPath)

  writeSpeechModel(at('model.bin'))
  // A plain tone holds no words: the lines expected below come from the written model, not from
  // the sound.
  execFileSync(ffmpegPath, [
    '-v',
    'error',
    '-f',
    'lavfi',
    '-i',
    'sine=d=3',
    '-ar',
    '16000',
    '-ac',
    '1',
    at('voice.wav'),
  ])
  const shares: number[] = []
  const files = { modelPath: at('model.bin'), wavFile: at('voice.wav'), outputBase: at('voice') }
  // Three seconds of sound would allow only 60 s, at 20 s for each, so the minimum of 300 s
  // applies.
  await runWhisper(toolPath, { ...files, language: 'en' }, 3, {
    onProgress: (share) => shares.push(share),
  })
  const { transcription } = JSON.parse(readFileSync(at('voice.json'), 'utf8')) as {
    transcription: { text: string; offsets: { from: number; to: number } }[]
  }
  expect(transcription.map(({ text, offsets }) => [text.trim(), offsets.from / 1000])).toEqual(
    LINES.map(({ words, fromSec }) => [words.join('').trim(), fromSec]),
  )
  // Percentages become shares of at most 1, so the tool's last progress line has to reach 100%.
  expect(shares.at(-1)).toBe(1)
  await expect(runWhisper(toolPath, { ...files, modelPath: at('missing.bin') }, 3)).rejects.toThrow(/^whisper exited/)
})

test('the stretches of speech are read from the log', () => {
  const line = 'vad_segment_info: orig_start: 1.50, orig_end: 2.25, vad_start: 0.00, vad_end: 0.75'
  expect(parseVadSegment(line)).toEqual({ origStartSec: 1.5, origEndSec: 2.25, vadStartSec: 0, vadEndSec: 0.75 })
  // Without a match all four values stay undefined and fail the check for finite numbers, so there
  // is no segment.
  expect(parseVadSegment('vad_segment_info: nothing')).toBeUndefined()
})

test('a model is downloaded once for all who wait, and again when the file was changed', async () => {
  const models = createSpeechModels({ folder: at('shared'), baseUrl })
  // The server counts over all tests, so the count starts afresh here.
  requests = 0
  // Gives up at 30 ms, while the shared download has to go on for the other caller.
  const impatient = models.ensureModel(model, { signal: AbortSignal.timeout(30) })
  const shares: number[] = []
  const patient = models.ensureModel(model, { onProgress: ({ fraction }) => shares.push(fraction) })
  await expect(impatient).rejects.toThrow('the download was cancelled')
  expect(await patient).toBe(at('shared/ggml-test.bin'))
  expect(shares.at(-1)).toBe(1)
  await models.ensureModel(model)
  // Three calls make one request: two shared the download, and the third found the file in place.
  expect(requests).toBe(1)

  // The same 3,000,000 bytes in reverse: the size still fits, so only the digest gives the change
  // away.
  writeFileSync(at('shared/ggml-test.bin'), served.toReversed())
  expect(await models.verifyModel(model)).toBe(false)
  await models.ensureModel(model)
  expect(await models.verifyModel(model)).toBe(true)
})

test.each<[string, Partial<SpeechModel>, string]>([
  ['another digest', { sha256: '0'.repeat(64) }, 'did not match its checksum'],
  ['too short', { bytes: served.length + 1 }, `is ${served.length} bytes, expected ${served.length + 1}`],
  ['too long', { bytes: 10 }, 'is more than 10 bytes'],
])('a download that is %s leaves nothing behind', async (_, wrong, reason) => {
  const models = createSpeechModels({ folder: at('wrong'), baseUrl })
  await expect(models.ensureModel({ ...model, ...wrong })).rejects.toThrow(reason)
  // The folder must exist and be empty. A missing one would give false, which does not equal an
  // empty list.
  expect(existsSync(at('wrong')) && readdirSync(at('wrong'))).toEqual([])
})

test('when the last who waits leaves, the download ends, and a new one can follow at once', async () => {
  const models = createSpeechModels({ folder: at('left'), baseUrl })
  // Nobody else waits here. The next call comes without a pause and must not be handed the
  // cancelled download.
  await expect(models.ensureModel(model, { signal: AbortSignal.timeout(30) })).rejects.toThrow('cancelled')
  expect(await models.ensureModel(model)).toBe(at('left/ggml-test.bin'))
})
