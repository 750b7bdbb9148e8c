import { execFileSync } from 'node:child_process'
import { copyFileSync, existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { ExportProgress } from '../../../shared/bridge/exports.ts'
import type { ClipMarker, LibraryClip } from '../../../shared/records/library.ts'
import type { VodRecord, VodSegment } from '../../../shared/records/vod.ts'
import { newTempFolder } from '../../files/test/temp-folder.ts'
import { parseClipManifest } from '../../library/manifests/parse-manifest.ts'
import { readMp4Duration } from '../../media/clips/mp4-boxes.ts'
import { ffmpegPath } from '../../media/test/clips.ts'
import { argList } from '../../media/tool/arg-list.ts'
import { systemTextsIn } from '../../texts/system-texts.ts'
import { momentAt, sampleVod, STREAM_START_MS } from '../vods/test/sample-vod.ts'
import { createExportHandlers } from './export-handlers.ts'
import { createExportRun } from './export-run.ts'
import { findEditor } from './launch-editor.ts'
import { readVideoTrackIndex } from './video-track.ts'

let samples: string
let folder: string
let clips: LibraryClip[]
let vods: VodRecord[]
const progress = vi.fn<(progress: ExportProgress) => void>()
const onVodExported = vi.fn<() => void>()
const chooseFolder = vi.fn<() => Promise<string[]>>(async () => [folder])

/**
 * Makes a test picture with a tone. A keyframe comes every 60 frames, which is 2 s at 30 frames a
 * second. The two B-frames make pictures be stored in another order than they are played. The rate
 * is text so that 30000/1001 stays an exact fraction.
 */
function record(path: string, sec: number, { fps = '30', keyframes = 60 } = {}) {
  const picture = argList`-f lavfi -i testsrc=s=64x36:r=${fps} -f lavfi -i sine=r=48000`
  const codecs = argList`-t ${sec} -c:v libx264 -preset ultrafast -g ${keyframes} -bf 2 -pix_fmt yuv420p -c:a aac`
  execFileSync(ffmpegPath, ['-v', 'error', ...picture, ...codecs, path])
  return path
}

// Encoded once for all tests, which work on copies in their own folder.
beforeAll(() => {
  samples = newTempFolder('export-samples')
  record(join(samples, 'stream.mp4'), 150)
  record(join(samples, 'short.mp4'), 10, { fps: '30000/1001' })
})

// clearAllMocks forgets the calls but keeps the default implementation, so chooseFolder still
// answers with the folder of the running test.
beforeEach(() => {
  folder = newTempFolder('export')
  clips = []
  vods = []
  vi.clearAllMocks()
})

const exportRun = createExportRun()
/**
 * Made before any test has run. The library therefore reads clips and vods inside functions, and a
 * test may replace those arrays after this.
 */
const exports = createExportHandlers({
  library: {
    getClips: () => clips,
    findClip: (id) => clips.find((clip) => clip.id === id),
    // As for clips that were cut from a stream.
    manifestOf: ({ filePath, capturedAt }) => parseClipManifest({ capture: { capturedAt, seeded: true } }, filePath),
    // The id that a recording is listed under; addStream gives its clip the same one, or the
    // handlers would take it for a plain clip.
    vodFor: (id) => vods.find((vod) => id === `clip-vod-${vod.id}`),
    readClip: (_, read) => read(new AbortController().signal),
  },
  exportRun,
  ffmpegPath: () => ffmpegPath,
  dialogs: { open: chooseFolder },
  texts: () => systemTextsIn('en-US'),
  system: { reveal: async () => true, openFolder: async () => true },
  videosFolder: '',
  onProgress: progress,
  onVodExported,
})

/**
 * All clips get the same capture time unless facts say otherwise, and the id is the file name.
 */
function addClip(path: string, facts: Partial<LibraryClip> = {}) {
  clips.push({
    id: basename(path),
    kind: 'clip',
    filePath: path,
    mediaUrl: '',
    game: 'Valorant',
    title: 'Evening',
    capturedAt: new Date(STREAM_START_MS).toISOString(),
    fileSize: 1,
    sourceId: 'discord',
    sourceName: '',
    muted: false,
    ...facts,
  })
}

/** A recording with kills, in files of that many seconds. */
function addStream(killsAt: readonly number[], seconds: readonly number[] = [150]) {
  let t0Ms = STREAM_START_MS
  const segments = seconds.map((durationSec, index): VodSegment => {
    const path = join(folder, `Stream ${index + 1}.mp4`)
    // Only 150 and 10 match the true length of a sample. With other numbers, the recording would
    // claim a length that its file does not have.
    copyFileSync(join(samples, durationSec > 10 ? 'stream.mp4' : 'short.mp4'), path)
    const segment = {
      path,
      t0Ms,
      endedMs: t0Ms + durationSec * 1000,
      container: 'mp4' as const,
      sizeBytes: 1,
      durationSec,
    }
    // Each file starts where the one before it ended, so moments can be counted through all of
    // them.
    t0Ms += durationSec * 1000
    return segment
  })
  const vod = sampleVod({ segments, gameNames: ['Valorant'], moments: killsAt.map((sec) => momentAt(sec, 'kill')) })
  vods.push(vod)
  const markers = killsAt.map((atSec): ClipMarker => ({ atSec, category: 'kill' }))
  addClip(segments[0]?.path ?? '', { id: 'clip-vod-vod-one', sourceId: 'vod', markers })
  return segments.map(({ path }) => path)
}

interface Manifest {
  subclips: {
    file: string
    cut: string
    durationSec: number
    source: { startSec: number }
    moments: { atSec: number }[]
  }[]
}

// The clips reach from 12 s before a kill to 6 s after it: 88 to 116 for the first two kills, and
// 118 to 136 for the third. The session export closes the gap of 2 s and makes one clip of 48 s.
// That starts at 88, where a keyframe lies, so it is copied and not encoded again.
test('kills at 100, 110 and 130 s become two clips, and one where the session export joins them', async () => {
  addStream([100, 110, 130])
  const request = { clipId: 'clip-vod-vod-one', target: 'premiere', moments: 'all' } as const
  expect(await exports.clips(request)).toEqual({
    ok: true,
    folderName: 'Stream 1 clips',
    clips: 2,
    skipped: 0,
    launched: false,
  })
  const clipsFolder = join(folder, 'Stream 1 clips')
  const names = ['Valorant-Kill-clip 1.mp4', 'Valorant-Kill-clip 2.mp4']
  expect(readdirSync(clipsFolder).toSorted()).toEqual([...names, 'timeline-premiere.xml'])
  const lengths = await Promise.all(names.map((name) => readMp4Duration(join(clipsFolder, name))))
  expect(lengths.map((sec) => Math.round(sec ?? 0))).toEqual([116 - 88, 136 - 118])
  expect(progress.mock.calls.map(([{ done, total }]) => `${done}/${total}`)).toEqual(['0/2', '1/2', '2/2'])
  expect(onVodExported).toHaveBeenCalledOnce()

  const session = await exports.session({ clipId: 'clip-vod-vod-one' })
  expect(session).toMatchObject({ ok: true, subclips: 1, moments: 3, skipped: 0 })
  const kit = session.ok ? session.folder : ''
  expect(basename(kit)).toMatch(/^Valorant session 202\d-\d\d-\d\d \d\d-\d\d$/)
  // The one clip, manifest.json and the four files of markers and timelines.
  expect(readdirSync(kit)).toHaveLength(6)
  const manifest = JSON.parse(readFileSync(join(kit, 'manifest.json'), 'utf8')) as Manifest
  const [subclip] = manifest.subclips
  expect(subclip).toMatchObject({ file: '01_kill.mp4', cut: 'stream-copy', source: { startSec: 88 } })
  expect(subclip?.durationSec).toBeCloseTo(136 - 88, 3)
  // Editors show black for what comes before the first picture, and miss as much at the end.
  expect((await readVideoTrackIndex(join(kit, '01_kill.mp4')))?.keyframes[0]).toBe(0)
  // Counted from the start of the clip at 88 s: 100, 110 and 130 become 12, 22 and 42.
  expect(subclip?.moments.map(({ atSec }) => Math.round(atSec))).toEqual([12, 22, 42])
})

// In the first case, the kill at 130 s lies in no cut and gets its own clip from 118 to 136. In
// the second, cuts that touch or overlap are joined: 4 to 60 is 56 s, with the kill at 16.3 and
// the second cut's start at 48.4. In the third, one cut is parted at the file borders into about
// 5.5, 10 and 7 s, and parts without a moment are named by their rank.
test.each([
  [
    'and a moment in none',
    [150],
    [70, 130],
    '10-40 60-100',
    ['30 s: Cut at 0', '40 s: Kill at 10', '18 s: Kill at 12'],
  ],
  [
    'that touch or overlap',
    [150],
    [20.3, 95],
    '4-52.4 52.4-60 80-100 90-110',
    ['56 s: Kill at 16, Cut at 48', '30 s: Kill at 15'],
  ],
  ['that run through several files', [10, 10, 10], [12], '4.5-27', ['6 s: #1 at 0', '10 s: Kill at 2', '7 s: #3 at 0']],
])('cuts %s are exported from their start to their end', async (_, seconds, killsAt, spans, wanted) => {
  addStream(killsAt, seconds)
  const cuts = spans.split(' ').map((span) => {
    const [startSec = 0, endSec = 0] = span.split('-').map(Number)
    return { startSec, endSec }
  })
  // Of a cut without moments, the page sends its start as one.
  const extraMoments = cuts
    .filter(({ startSec, endSec }) => !killsAt.some((sec) => sec >= startSec && sec < endSec))
    .map(({ startSec: offsetSec }) => ({
      id: `${offsetSec}`,
      offsetSec,
      category: 'custom',
      source: 'pin' as const,
      label: 'Cut',
    }))
  await exports.clips({ clipId: 'clip-vod-vod-one', target: 'capcut', moments: 'all', extraMoments, cuts })

  const clipsFolder = join(folder, 'Stream 1 clips')
  const names = readdirSync(clipsFolder)
    .filter((name) => name.endsWith('.mp4'))
    .toSorted()
  const made = names.map(async (name) => {
    const lengthSec = await readMp4Duration(join(clipsFolder, name))
    const subtitles = readFileSync(join(clipsFolder, name.replace('.mp4', '.capcut.srt')), 'utf8')
    // Takes only the seconds of a subtitle's start, which is enough as long as no marker lies a
    // minute or more into its clip.
    const markers = [...subtitles.matchAll(/(\d\d),\d+ -->.*\r\n(?:Pinned — )?(\S+)/g)].map(
      ([, sec, what]) => `${what} at ${Number(sec)}`,
    )
    return `${Math.round(lengthSec ?? 0)} s: ${markers.join(', ')}`
  })
  expect(await Promise.all(made)).toEqual(wanted)
})

// 10 s at 29.97 frames a second are 299.7 frames, of which the 299 whole ones count. The timebase
// is still called 30, with ntsc set.
test('a clip of 29.97 frames a second is handed over whole, under an address that opens it', async () => {
  const path = join(folder, "it's 50% ü.mp4")
  copyFileSync(join(samples, 'short.mp4'), path)
  addClip(path, { id: 'short', durationSec: 10, markers: [{ atSec: 4, category: 'kill' }] })
  const answer = await exports.handoff({ clipId: 'short', target: 'premiere', moments: 'all' })
  expect(answer).toEqual({ ok: true, fileName: "it's 50% ü.premiere.xml", launched: false, moments: 1 })
  const xml = readFileSync(join(folder, "it's 50% ü.premiere.xml"), 'utf8')
  expect(xml).toMatch(/<sequence id="sequence-1">\s*<name>Evening<\/name>\s*<duration>299<\/duration>/)
  expect(xml).toMatch(/<timebase>30<\/timebase>\s*<ntsc>TRUE<\/ntsc>/)
  // The address is used as it stands in the XML, without undoing entities, so the apostrophe,
  // percent sign and umlaut must be written in a way that fileURLToPath turns back into the real
  // name.
  const url = /<pathurl>(.*)<\/pathurl>/.exec(xml)?.[1] ?? ''
  expect(existsSync(fileURLToPath(url))).toBe(true)
  expect(onVodExported).not.toHaveBeenCalled()
})

// The kill at 13 s belongs 3 s into the second file. At 29.97 frames a second it is frame 390, and
// less the 299 frames of the first file that leaves frame 91, or 3.04 s.
test('a recording of several files keeps its moments in the right one', async () => {
  const [first = '', second = ''] = addStream([5, 13], [10, 10])
  const request = { clipId: 'clip-vod-vod-one', moments: 'all' } as const
  expect(await exports.handoff({ ...request, target: 'capcut' })).toMatchObject({ ok: true, moments: 2 })
  expect(readFileSync(join(folder, 'Stream 2.capcut.srt'), 'utf8')).toMatch(
    /00:00:03,\d+ -->.*\r\nKill — Valorant\r\n$/,
  )
  expect(await exports.handoff({ ...request, target: 'resolve', launch: false })).toMatchObject({
    fileName: 'Stream 1.resolve.edl',
  })
  expect(await exports.session(request)).toMatchObject({ ok: true, subclips: 2, moments: 2 })

  // The second file still exists, though empty, while the first is gone. Moments are counted
  // through all files, so one that is missing before the last makes the recording unreadable.
  writeFileSync(second, '')
  vods = vods.map((vod) => ({
    ...vod,
    segments: vod.segments.map((each) => ({ ...each, path: each.path === first ? 'gone' : each.path })),
  }))
  expect(await exports.handoff({ ...request, target: 'markers' })).toEqual({ ok: false, reason: 'unreadable' })
})

// With "all", the goals at 5 and 5.2 s are counted once. Picked by their ids, both are kept.
test('a goal that the game told in two ways is marked once, unless both were picked', async () => {
  addStream([], [10])
  vods = vods.map((vod) => ({ ...vod, moments: [5, 5.2].map((sec) => momentAt(sec, 'goal')) }))
  const request = { clipId: 'clip-vod-vod-one', target: 'markers' } as const
  expect(await exports.handoff({ ...request, moments: 'all' })).toMatchObject({ moments: 1 })
  const ids = vods.flatMap(({ moments }) => moments.map(({ externalId }) => externalId))
  expect(await exports.handoff({ ...request, moments: { ids } })).toMatchObject({ moments: 2 })
})

// At 9 frames apart, keyframes come every 0.3 s. The goal's clip would start at 8 s, between those
// at 7.8 and 8.1, and is encoded again. The second title shows how names are made: ß becomes ss,
// Japanese letters stay, and punctuation goes.
test('clips without keyframes to cut at, and muted ones, come out right all the same', async () => {
  const busy = record(join(folder, 'busy.mp4'), 30, { keyframes: 9 })
  const muted = record(join(folder, 'muted.mkv'), 4)
  addClip(busy, { markers: [{ atSec: 20, category: 'goal' }] })
  addClip(muted, { muted: true, title: 'Größe -- 神プレイ!' })
  addStream([]) // without moments, all of it would be copied
  mkdirSync(join(folder, 'kits'))
  chooseFolder.mockResolvedValueOnce([join(folder, 'kits')])
  const result = await exports.session({ clipId: 'busy.mp4' })
  const kit = result.ok ? result.folder : ''
  const { subclips } = JSON.parse(readFileSync(join(kit, 'manifest.json'), 'utf8')) as Manifest
  expect(subclips.map(({ file, cut, durationSec }) => [file, cut, Math.round(durationSec)])).toEqual([
    ['01_goal.mp4', 're-encode', 18],
    ['02_clip_grosse-神プレイ.mp4', 're-encode', 4],
  ])
  expect(readFileSync(join(kit, 'timeline-premiere.xml'), 'utf8').match(/clipitem-a/g)).toHaveLength(3)
})

test('one export at a time; one that is stopped leaves nothing behind', async () => {
  addStream([100])
  const request = { clipId: 'clip-vod-vod-one', target: 'capcut', moments: 'all' } as const
  chooseFolder.mockResolvedValueOnce([])
  // Not awaited, so that it holds the run when the next export asks. The run is taken before the
  // handler first waits, which makes the order certain.
  const session = exports.session(request)
  expect(await exports.clips(request)).toEqual({ ok: false, reason: 'busy' })
  expect(await session).toEqual({ ok: false, reason: 'cancelled' })

  // Stops the export from within its first progress report. The promise of stop must not be
  // awaited there, as it settles only after the export itself has ended.
  progress.mockImplementationOnce(() => void exportRun.stop())
  expect(await exports.clips(request)).toEqual({ ok: false, reason: 'failed' })
  expect(readdirSync(folder)).toEqual(['Stream 1.mp4'])
})

// The first three fail the schema: an id over 200 characters, an unknown choice, and a target that
// only handoffs have. An empty list of ids is valid, so the unknown clip is what gets refused. In
// the last two, the number 7 and the incomplete extra moment are dropped without an error, and
// what remains matches no moment.
test.each([
  [{ clipId: 'x'.repeat(201), target: 'premiere', moments: 'all' }, 'bad-request'],
  [{ clipId: 'x', target: 'premiere', moments: 'some' }, 'bad-request'],
  [{ clipId: 'x', target: 'markers', moments: 'all' }, 'bad-request'],
  [{ clipId: 'x', target: 'premiere', moments: { ids: [] } }, 'no-clip'],
  [{ clipId: 'clip-vod-vod-one', target: 'premiere', moments: { ids: [7, 'gone'] } }, 'no-moments'],
  [
    { clipId: 'clip-vod-vod-one', target: 'premiere', moments: 'twitch', extraMoments: [{ source: 'twitch' }] },
    'no-moments',
  ],
])('clips refuse %j', async (request, reason) => {
  addStream([5], [10])
  expect(await exports.clips(request as Parameters<typeof exports.clips>[0])).toEqual({ ok: false, reason })
})

test('keyframes are told as they are played, and for MP4 alone', async () => {
  const plain = record(join(folder, 'plain.mp4'), 5)
  expect(await readVideoTrackIndex(plain)).toMatchObject({ keyframes: [0, 2, 4], endSec: 5 })
  const shifted = join(folder, 'shifted.mp4')
  // Only the picture is moved by 0.5 s; the sound comes from the second, unmoved input. The
  // keyframes must keep that delay.
  execFileSync(ffmpegPath, [
    ...argList`-v error -itsoffset 0.5 -i ${plain} -i ${plain} -map 0:v -map 1:a -c copy ${shifted}`,
  ])
  expect((await readVideoTrackIndex(shifted))?.keyframes.map((sec) => sec.toFixed(1))).toEqual(['0.5', '2.5', '4.5'])
  const begunLater = join(folder, 'begun-later.mp4') // within a picture, which players leave out
  execFileSync(ffmpegPath, [
    ...argList`-v error -copyts -i ${plain} -c copy -avoid_negative_ts disabled -output_ts_offset -0.51 ${begunLater}`,
  ])
  // Starting 0.51 s in falls within picture 15, which runs from 0.5 to 0.533 s. Play begins with
  // the next whole picture, so the keyframes at 2 and 4 s are told as 1.467 and 3.467, and the one
  // at 0 is gone.
  expect((await readVideoTrackIndex(begunLater))?.keyframes.map((sec) => sec.toFixed(3))).toEqual(['1.467', '3.467'])
  expect(await readVideoTrackIndex(record(join(folder, 'other.mkv'), 1))).toBeUndefined()
})

test('the newest version of an editor is found', () => {
  const install = (...path: string[]) => {
    mkdirSync(join(folder, ...path.slice(0, -1)), { recursive: true })
    writeFileSync(join(folder, ...path), '', { mode: 0o755 })
  }
  install('Adobe', 'Adobe Premiere Pro 2024', 'Adobe Premiere Pro.exe')
  install('Adobe', 'Adobe Premiere Pro 2025', 'Adobe Premiere Pro.exe')
  // A newer folder without the program in it must be passed over, so 2025 is the answer.
  mkdirSync(join(folder, 'Adobe', 'Adobe Premiere Pro 2026'))
  expect(findEditor('premiere', { ProgramFiles: folder, ProgramW6432: folder })).toContain('2025')
  expect(findEditor('capcut', { ProgramFiles: folder })).toBeUndefined()
})
