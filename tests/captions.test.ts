/*
 * Checks speech transcription and the player's own fonts by calling `electronAPI` inside the page
 * instead of clicking. The set-up gets a speech tool, lays a clip and a speech model, and passes
 * their variables to the one program that both tests share. The first test turns captions on and
 * reads the cues again after a restart; the second signs in and follows a font to the service and
 * back.
 */
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { createSpeechTool } from '../desktop/media/speech/speech-tool.ts'
import { laySpeechModel, LINES } from '../desktop/media/test/speech-model.ts'
import { type Kestova, startKestova } from './kestova.ts'
import { layClips } from './lay-clips.ts'
import { signIn } from './sign-in.ts'

/**
 * The limit for the whole set-up: getting the speech tool can take far longer than Vitest allows a
 * hook by default.
 */
const TOOL_MS = 15 * 60_000

let kestova: Kestova
beforeAll(async () => {
  // Uses the speech tool of this machine. In a fresh home, the program would first build its own.
  const environment: Record<string, string> = { KESTOVA_WHISPER_PATH: await createSpeechTool().ensureWhisperTool() }
  kestova = await startKestova({
    environment,
    prepare(home) {
      layClips(home, { 'a.mp4': { colors: ['red', 'blue', 'lime'] } })
      // Adds to the same object that is passed above, so `prepare` has to run before the program
      // is given its environment.
      Object.assign(environment, laySpeechModel(join(home, 'user-data')))
    },
  })
}, TOOL_MS)
afterAll(() => kestova?.stop())

test('speech in a clip is written down, and is still there after a restart', async () => {
  const heard = await kestova.page.evaluate(async () => {
    const [{ id: clipId } = { id: '' }] = await electronAPI.media.getClips()
    await electronAPI.captions.prepareCaptions(clipId)
    // Asked before `setEnabled`, to see the refusal with the reason `disabled`.
    const whileOff = await electronAPI.captions.transcribe({ clipId, audio: 'everything' })
    await electronAPI.captions.setEnabled(true)
    const status = await electronAPI.captions.getStatus(clipId)
    const phases = new Set<string>()
    // Listens before the transcription starts, or early phases would be missed. The set drops
    // repeats and is returned as an array, which `evaluate` can carry out of the page.
    electronAPI.captions.onTranscribeProgress(({ phase }) => phases.add(phase))
    const transcription = await electronAPI.captions.transcribe({ clipId, audio: 'everything' })
    return { whileOff, status, transcription, phases: [...phases] }
  })
  expect(heard).toMatchObject({
    whileOff: { ok: false, reason: 'disabled' },
    status: { available: true, enabled: true, modelInstalled: true, transcribing: false },
    transcription: { ok: true },
  })
  expect(heard.phases).toContain('transcribing')

  await kestova.restart({ kill: true })
  const texts = await kestova.page.evaluate(async () => {
    const [{ id } = { id: '' }] = await electronAPI.media.getClips()
    return (await electronAPI.captions.getCaptions(id))?.cues.map(({ text }) => text)
  })
  // The words are joined with nothing between them, so they bring their own spaces; `trim` removes
  // those at the ends.
  expect(texts).toEqual(LINES.map(({ words }) => words.join('').trim()))
})

test('a font is sent to the service and comes back to the page unchanged', async () => {
  await signIn(kestova)
  const { added, fonts, faces } = await kestova.page.evaluate(async () => {
    const { captions } = electronAPI
    const [face] = await captions.getFontFaces()
    // The first font face of the program serves as the player's font, so the test needs no font
    // file.
    const font = { bytes: face?.data ?? new Uint8Array(), filename: 'own.otf', licensed: true }
    const answer = await captions.addFont(font)
    const all = await captions.getFontFaces()
    return {
      added: answer,
      fonts: await captions.listFonts(),
      faces: all.map(({ data, userFontId }) => ({ length: data.length, isOwn: userFontId !== undefined })),
    }
  })
  expect(added).toEqual({ ok: true })
  // The uploaded bytes were those of the first face, so its length must return twice: as the
  // listed size and as the length of the player's own face.
  expect(fonts).toMatchObject([{ originalFilename: 'own.otf', sizeBytes: faces[0]?.length }])
  expect(faces.filter(({ isOwn }) => isOwn)).toEqual([{ length: faces[0]?.length, isOwn: true }])
})
