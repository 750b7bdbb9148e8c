/*
 * Takes generated clips through real ffmpeg and speech tools, first to turn speech into captions,
 * then to burn captions into the picture. Most tests share one library and one clip, which are set
 * up once; captions and tracks are emptied before each test. A test that replaces the shared
 * clip's picture therefore has to revert it. The tests for silence and for trimming make clips of
 * their own.
 */
import { execFileSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { mkdirSync, readdirSync, readFileSync, utimesSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import type { TranscriptionProgress } from '../../shared/bridge/captions.ts'
import type { CaptionStyle } from '../../shared/captions/caption-style.ts'
import type { ClipLibrary } from '../library/clip-library.ts'
import { createPlayer } from '../library/test/library-fixture.ts'
import { builtInFonts } from '../media/captions/built-in-fonts.ts'
import { createSpeechModels } from '../media/speech/speech-models.ts'
import { createSpeechTool } from '../media/speech/speech-tool.ts'
import { colorAt, ffmpegPath, makeClip } from '../media/test/clips.ts'
import { LINES, writeSpeechModel } from '../media/test/speech-model.ts'
import { createCaptionBurns } from './caption-burns.ts'
import { createCaptionLayers } from './caption-layers.ts'
import { createTranscriptions } from './transcriptions.ts'

const TOOL_MS = 15 * 60_000

const player = createPlayer()
const userData = player.at('userData')
const path = player.clip('a.mp4')
const modelFile = join(userData, 'whisper-models', 'small.bin')
let library: ClipLibrary

beforeAll(async () => {
  mkdirSync(player.folders.clips, { recursive: true })
  // Not recursive, so the user data folder has to exist by now.
  mkdirSync(join(userData, 'whisper-models'))
  writeSpeechModel(modelFile)
  makeClip(path, { colors: ['blue', 'blue', 'blue'], size: '1920x1080', micHz: 880 })
  library = player.open()
  await library.start()
  await library.prepareManifest(clip())
  await set({ capture: { capturedAt: '', durationSec: 3, origin: 'manual' } })
})
beforeEach(() => set({ captions: [], tracks: {} }))
// The library stops before the folders it works in are deleted.
afterAll(async () => {
  await library.stop()
  player.remove()
})

/**
 * Looked up afresh for each use, as burns and reverts change the file behind the entry.
 */
function clip() {
  const found = library.findClipAt(path)
  if (!found) throw new Error('the clip is not listed')
  return found
}
const set = (patch: Parameters<typeof library.changeManifest>[1]) => player.records.manifests.patch(path, patch)

function openTranscriptions(onProgress: (progress: TranscriptionProgress) => void = () => {}) {
  // Size and hash come from the file that the setup wrote, so the description fits it. Names
  // ending in .invalid never resolve, so a download could not stand in for that file.
  const model = {
    id: 'small',
    file: 'small.bin',
    bytes: readFileSync(modelFile).length,
    sha256: createHash('sha256').update(readFileSync(modelFile)).digest('hex'),
    dtwPreset: 'medium.en',
  }
  return createTranscriptions({
    clips: library,
    userData,
    ffmpegPath: () => ffmpegPath,
    tool: createSpeechTool(),
    models: createSpeechModels({ folder: join(userData, 'whisper-models'), baseUrl: 'http://models.invalid' }),
    model: () => model,
    language: () => 'en',
    isPlaying: () => false,
    onProgress,
  })
}

const [first, second] = LINES.map(({ words }) => words.join('').trim())

test('what is said becomes captions; a line that the player has edited stays', { timeout: TOOL_MS }, async () => {
  const phases = new Set<string>()
  // A set keeps the order of first arrival and drops repeats, so the phases of several jobs come
  // out as one sequence.
  const transcriptions = openTranscriptions(({ phase }) => phases.add(phase))
  // The tracks name no microphone stream, and without one only a job for everything can run.
  expect(await transcriptions.transcribe(clip())).toEqual({ ok: false, reason: 'no-isolated-mic' })
  expect(await transcriptions.hear(clip(), 'everything')).toMatchObject({ ok: true, cues: [{ text: first }, {}] })
  // Hearing a clip answers with cues but stores none; transcribing does both.
  expect(library.readManifest(path)?.captions).toEqual([])
  const heard = await transcriptions.transcribe(clip(), 'everything')
  expect(heard).toMatchObject({ ok: true, cues: [{ text: first }, { text: second }] })
  expect([...phases]).toEqual(['preparing', 'extracting-audio', 'transcribing', 'done'])

  const edited = { startSec: 1.6, endSec: 2.4, text: 'Clip it', edited: true }
  // The unedited line gives way to what is heard. The edited one, from 1.6 to 2.4, stands in place
  // of the second heard line, so two captions remain and not three.
  await set({ captions: [{ startSec: 0, endSec: 1, text: 'Old' }, edited], tracks: { micStreamIndex: 2 } })
  const again = await transcriptions.transcribe(clip())
  expect(again).toMatchObject({ ok: true, cues: [{ text: first }, edited] })
  expect(library.readManifest(path)?.captions).toHaveLength(2)
  // Every job has cleared its working files away.
  expect(readdirSync(join(userData, 'whisper-work'))).toEqual([])
})

test('in a clip without sound, nothing is said', async () => {
  const silent = makeClip(player.clip('silent.mp4'), { colors: ['red'], gameHz: null })
  await library.scan()
  const film = library.findClipAt(silent)
  if (!film) throw new Error('the clip is not listed')
  await library.prepareManifest(film)
  // Silence is a success without cues, not a refusal.
  expect(await openTranscriptions().transcribe(film, 'everything')).toEqual({ ok: true, cues: [] })
})

test('a job that is cancelled, or whose clip was changed meanwhile, stores nothing', { timeout: TOOL_MS }, async () => {
  const kept = [{ startSec: 0, endSec: 1, text: 'Kept' }]
  await set({ captions: kept, tracks: { micStreamIndex: 2 } })
  // The job cancels itself from its own progress report; by then the constant has been assigned.
  const cancelled = openTranscriptions(({ phase }) => phase === 'extracting-audio' && cancelled.cancel(path))
  // Not awaited yet, so that the next call meets a job under way.
  const job = cancelled.transcribe(clip(), 'everything')
  expect(await cancelled.transcribe(clip())).toEqual({ ok: false, reason: 'already-running' })
  expect(await job).toEqual({ ok: false, reason: 'cancelled' })
  // The job is over, so there is nothing left to cancel.
  expect(cancelled.cancel(path)).toBe(false)

  const late = openTranscriptions(({ phase }) => {
    // Only the file's modification time moves, not its content, and that is enough for the clip to
    // count as changed.
    if (phase === 'transcribing') utimesSync(path, new Date(), new Date(2000, 0))
  })
  expect(await late.transcribe(clip(), 'everything')).toEqual({ ok: false, reason: 'clip-changed' })
  expect(library.readManifest(path)?.captions).toEqual(kept)
})

/**
 * Hashes the audio packets as they are stored, without decoding them. Equal hashes mean that the
 * sound was copied and not encoded again.
 */
const soundOf = (file: string) =>
  execFileSync(ffmpegPath, ['-v', 'error', '-i', file, '-map', '0:a', '-c', 'copy', '-f', 'md5', '-']).toString()

/** The rows of the picture in which there is a white pixel, counted from the bottom. */
function whiteRows(file: string, atSec: number) {
  const rows = Array.from({ length: 400 }, (_, index) => index)
  // Every fourth column from 660 to 1256, around the middle of a picture 1920 wide.
  const columns = Array.from({ length: 150 }, (_, index) => 960 - 300 + index * 4)
  // Row 0 is y = 1079, the bottom line, so the first row in the answer is the lowest white one.
  return rows.filter((row) => columns.some((x) => colorAt(file, atSec, x, 1079 - row) === 'white'))
}

test('captions are drawn into the picture at their time, and the sound stays as it is', async () => {
  const fonts = await builtInFonts(player.at('fonts'))
  const burns = createCaptionBurns({
    clips: library,
    ffmpegPath: () => ffmpegPath,
    usualStyle: (): CaptionStyle => ({ preset: 'bold-pop' }),
    writeLayer: createCaptionLayers({
      userData,
      fonts: {
        // Needs the exact weight, with no heavier face as a substitute.
        faceOf: async (family, weight) => fonts.find((face) => face.family === family && face.weight === weight),
      },
    }),
  })
  expect(await burns.burn(clip(), false)).toEqual({ ok: false, reason: 'no-captions' })
  await set({ captions: [{ startSec: 1, endSec: 2, text: 'HHHHHHH' }] })
  const output = player.clip('a-captioned.mp4')
  expect(await burns.burn(clip(), false)).toEqual({ ok: true, output })
  // The caption stands from 1 to 2 seconds: 1.5 is inside it, while 0.5 and 2.5 must show nothing
  // white.
  const rows = whiteRows(output, 1.5)
  expect(rows[0]).toBeGreaterThan(108)
  expect(rows[0]).toBeLessThan(108 + 20)
  expect([whiteRows(output, 0.5), whiteRows(output, 2.5)]).toEqual([[], []])
  expect(soundOf(output)).toBe(soundOf(path))
  // The copy lists no captions, since they are part of its picture now; the separate microphone
  // track is still there.
  expect(library.findClipAt(output)).toMatchObject({ captionCount: 0, hasIsolatedMic: true })

  // A second version takes the place of the first, and one that fails leaves it alone.
  await set({ captions: [{ startSec: 2, endSec: 3, text: 'HHHHHHH' }] })
  expect(await burns.burn(clip(), false)).toEqual({ ok: true, output })
  // Nothing white at 1.5 shows that the second version was drawn from the clip itself and not over
  // the first copy.
  expect([whiteRows(output, 1.5).length, whiteRows(output, 2.5).length > 0]).toEqual([0, true])

  const sound = soundOf(path)
  // Replacing answers with the clip's own path. Its stored captions are emptied too, and the
  // revert puts the shared clip back.
  expect(await burns.burn(clip(), true)).toEqual({ ok: true, output: path, replaced: true })
  expect([whiteRows(path, 2.5).length > 0, soundOf(path) === sound]).toEqual([true, true])
  expect(library.readManifest(path)?.captions).toEqual([])
  expect(await library.revertClip(clip().id)).toMatchObject({ ok: true })
  // Each layer's folder is removed once its burn is done.
  expect(readdirSync(join(userData, 'caption-burns'))).toEqual([])
})

test.each(['mp4', 'webm'])(
  'captions are drawn where they stand once their .%s clip is cut meanwhile',
  async (ending) => {
    const small = player.clip(`small.${ending}`)
    const [video, sound] = ending === 'webm' ? ['libvpx-vp9', 'libopus'] : ['libx264', 'aac']
    makeClip(player.at('small.mp4'), { colors: ['red', 'blue', 'red'], size: '64x36' })
    // Both endings go through this conversion, so the same film is tested with either pair of
    // codecs.
    execFileSync(ffmpegPath, ['-v', 'error', '-i', player.at('small.mp4'), '-c:v', video, '-c:a', sound, small])
    await library.scan()
    const found = library.findClipAt(small)
    if (!found) throw new Error('the clip is not listed')
    await library.prepareManifest(found)
    await library.changeManifest(found, () => ({ captions: [{ startSec: 1, endSec: 3, text: 'H' }] }))

    const starts: (number | undefined)[] = []
    const write = createCaptionLayers({ userData, fonts: { faceOf: async () => undefined } })
    const burns = createCaptionBurns({
      clips: library,
      ffmpegPath: () => ffmpegPath,
      usualStyle: () => ({}),
      async writeLayer(tool, captions) {
        starts.push(captions.cues[0]?.startSec)
        // Trims while the first layer is being written, after the burn has taken the file's
        // fingerprint. The burn then finds the clip changed and starts over, which calls this a
        // second time.
        if (starts.length === 1) await library.trimClip(found.id, 1, 3)
        return write(tool, captions)
      },
    })
    expect(await burns.burn(found, false)).toEqual({ ok: true, output: player.clip(`small-captioned.${ending}`) })
    // The caption began at 1 second and the cut does too, so the second round sees it at about 0,
    // give or take 0.05.
    expect(starts).toEqual([1, expect.closeTo(0, 1)]) // the cut begins with the frame that was on the screen
    // With the list empty, the next burn trims again on its first layer. A burn that replaces does
    // not start over: it is refused.
    starts.length = 0
    expect(await burns.burn(found, true)).toEqual({ ok: false, reason: 'replace-failed' })
  },
)
