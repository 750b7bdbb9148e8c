/*
 * Takes style templates through their whole course: planning, ordering films, collecting them and
 * laying them into a new clip. The library, the template store and ffmpeg are real, while answer()
 * plays the service and a local HTTP server hands out the film and the sound. The fakes read the
 * variables below whenever they are called, so a test steers them by assignment. The usual order
 * is captured() and use(), then apply, mark the job ready, settle and composite. Results are
 * judged by pixel colours, loudness at a frequency and the files on the disk.
 */
import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, symlinkSync } from 'node:fs'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { basename } from 'node:path'
import { afterEach, beforeAll, beforeEach, expect, test } from 'vitest'
import type { Transcription } from '../../../shared/bridge/captions.ts'
import { normalizeFacecamLayout } from '../../../shared/facecam-layout.ts'
import type { ClipManifest, ManifestCaption, ManifestMoment } from '../../../shared/records/clip-manifest.ts'
import { type RenderJobRequest, renderJobRequestSchema } from '../../../shared/style-packs/render-request.ts'
import { workFileOf } from '../../files/video-names.ts'
import type { ClipLibrary } from '../../library/clip-library.ts'
import { createClipCameras } from '../../library/edits/clip-cameras.ts'
import { isOwn } from '../../library/library-core.ts'
import { createPlayer, type Player } from '../../library/test/library-fixture.ts'
import { writeCaptionsLayer } from '../../media/captions/captions-layer.ts'
import { colorAt, ffmpegPath, loudnessOf, makeClip } from '../../media/test/clips.ts'
import { audioStreams, hasSound, probeStreams, videoSize } from '../../media/tool/probe-streams.ts'
import { type Answer, callThrough, failed, notSignedIn } from '../../service/service-api.ts'
import { createStylePackStore, type StylePackStore } from '../packs/pack-store.ts'
import { createOverlays } from './create-overlays.ts'
import { createRenderJobs } from './render-jobs.ts'

const NAME = 'kestova-clip-1700000000000.mp4'
const QUOTE = '2f1d6c0a-5f0e-4d53-9d1c-1f2f3a4b5c6d'
/**
 * Passes the request schema without asking for a film, so the answer to it has no job ids.
 */
const NO_FILMS: RenderJobRequest = { clipBasename: NAME, packId: 'neon', packHash: 'a'.repeat(64), overlays: [] }

let player: Player
let library: ClipLibrary
let store: StylePackStore
let server: Server
let address: string
let heard: Transcription
let isSignedIn: boolean
let account: string
let styledFor: unknown[]
/** What the service was asked to render, and how each film's job stands. */
let asked: RenderJobRequest[]
/**
 * By job id. A job that is missing here is answered with a 404, which differs from one that has
 * failed.
 */
let jobs: Map<string, { status: string; result?: string }>
/** What an assistant has ordered, and what the service was told of it. */
let quote: object | undefined
let toldOfQuote: [path: string, json: object][]

/**
 * The arguments are split at spaces, so neither a path nor a filter may contain one.
 */
const play = (args: string) => execFileSync(ffmpegPath, ['-v', 'error', '-y', ...args.split(' ')])

/** Serves one film, lime in its left half and clear in its right one, and one sound. */
beforeAll(async () => {
  const media = createPlayer()
  const [film, sound] = [media.at('film.webm'), media.at('sound.m4a')]
  // The last expression sets the alpha: 255 where X is below 160, half of the 320 pixels, and 0
  // from there on. The backslashes keep ffmpeg from reading the commas inside the functions as the
  // start of another filter.
  const picture =
    'color=lime:s=320x180:r=30:d=1,format=yuva420p,geq=lum=lum(X\\,Y):cb=cb(X\\,Y):cr=cr(X\\,Y):a=255*lt(X\\,W/2)'
  // The VP9 encoder can't keep transparency while it uses alternate reference frames, hence the 0.
  play(`-f lavfi -i ${picture} -c:v libvpx-vp9 -auto-alt-ref 0 ${film}`)
  play(`-f lavfi -i sine=f=1760:r=48000:d=1 -c:a aac ${sound}`)
  server = createServer((request, response) => {
    response.end(readFileSync(request.url?.endsWith('.m4a') ? sound : film))
  }).listen(0, '127.0.0.1')
  // Port 0 lets the system choose a free one, so the address can be read only once the server
  // listens.
  await new Promise((listening) => server.once('listening', listening))
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  // Vitest runs a function that beforeAll returns after the last test of the file.
  return () => {
    server.close()
    media.remove()
  }
})

// Tests reassign these variables and fill the lists, so all are set anew; job ids also depend on
// asked starting empty.
beforeEach(() => {
  player = createPlayer()
  library = player.open()
  store = createStylePackStore({ folder: player.at('packs') })
  heard = { ok: true, cues: [] }
  isSignedIn = true
  account = 'kim'
  styledFor = []
  asked = []
  jobs = new Map()
  quote = undefined
  toldOfQuote = []
})
afterEach(async () => {
  // The library is stopped before its folders are removed, so that it isn't still at work in them.
  await library.stop()
  player.remove()
})

/**
 * A function, since the address isn't known until the server runs. The result is JSON text inside
 * the answer, not an object.
 */
const ready = () => ({ status: 'SUCCEEDED', result: JSON.stringify({ url: `${address}/film.webm` }) })

/**
 * The order of the checks matters: the list of unadopted quotes and the quote itself must be
 * matched before the general prefix, which takes what is left as news about a quote and notes its
 * last path part, such as plan or adopted. A path that nobody expects throws, so a new request
 * can't pass unnoticed.
 */
function answer(path: string, json: object = {}): unknown {
  if (path === '/api/style-sounds/resolve') return [{ key: 'kestova:ding', durationMs: 1000 }]
  if (path.startsWith('/api/jobs/')) return jobs.get(path.slice('/api/jobs/'.length))
  if (path === '/api/render-quotes/unadopted') return [QUOTE]
  if (path === `/api/render-quotes/${QUOTE}`) return quote
  if (path.startsWith('/api/render-quotes/')) return void toldOfQuote.push([path.split('/').at(-1) ?? '', json])
  if (path !== '/api/render-jobs') throw new Error(`nobody answers ${path}`)
  // The round trip through JSON drops undefined fields, as sending would, and the schema then
  // refuses a request that doesn't have the agreed form.
  const request = renderJobRequestSchema.parse(JSON.parse(JSON.stringify(json)))
  asked.push(request)
  // The request has been counted by now, so the first one's films are job-1-0, job-1-1 and so on,
  // and the second one's begin with job-2-0.
  const jobIds = request.overlays.map(({ overlayIndex }) => `job-${asked.length}-${overlayIndex}`)
  for (const id of jobIds) jobs.set(id, { status: 'RUNNING' })
  const sounds = (request.sounds ?? []).map(({ playedSec }, index) => ({
    index,
    url: `${address}/ding.m4a`,
    playedSec,
  }))
  return { jobIds, enqueued: jobIds.length, alreadyRendered: [], sounds }
}

/**
 * Each call makes a new instance over the same user data. A test that opens a second one therefore
 * sees what the first has left on the disk, as after a restart of the program.
 */
const openOverlays = () =>
  createOverlays({
    userData: player.at('userData'),
    folders: player.folders,
    service: {
      isSignedIn: () => isSignedIn,
      call: callThrough(async ({ path, body }) => {
        if (!isSignedIn) return notSignedIn()
        // Only reached when signed in. The last part of the path is the job's id.
        if (path.startsWith('/api/jobs/') && !jobs.has(basename(path))) return failed('no such job', 404)
        return { ok: true, status: 200, body: answer(path, body as object) }
      }),
    },
    accountKey: () => account,
    store,
    ffmpegPath: () => ffmpegPath,
    clips: {
      ...library,
      isOwn,
      // Gives the library's clips a cloud id, by which an assistant's order can name them.
      getClips: () => library.getClips().map((clip) => ({ ...clip, cloudClipId: 'in-the-cloud' })),
      whileStyling: (about, work) => library.processing.run('styling', about, work),
      whenReady: ({ filePath }) => library.processing.ended(filePath),
    },
    transcriptions: { transcribe: async () => heard, hear: async () => heard, ended: async () => {} },
    writeCaptions: (ffmpeg, captions) =>
      writeCaptionsLayer({
        ffmpegPath: ffmpeg,
        // Creating the folder throws if it is there already, so it must be gone before captions
        // are drawn again in the same test.
        async makeFolder() {
          mkdirSync(player.at('captions'))
          return player.at('captions')
        },
        ...captions,
      }),
    borders: { borderPicturePath: () => undefined, downloadBorderPicture: async () => ({ ok: false, problem: 'svg' }) },
    facecamLayout: () => normalizeFacecamLayout(undefined),
    announce: () => false,
    onStyled: (owner) => styledFor.push(owner),
    isQuitting: () => false,
  })

interface Captured {
  seconds?: number
  moments?: ManifestMoment[]
  captions?: ManifestCaption[]
  camera?: true
}

/** A red clip in the library. */
async function captured({ seconds = 4, moments = [], captions = [], camera }: Captured = {}) {
  const path = player.clip(NAME)
  const { cameraTracks, manifests } = player.records
  mkdirSync(player.folders.clips, { recursive: true })
  // One colour for each second, so the clip is as long as the manifest says.
  makeClip(path, { colors: Array.from({ length: seconds }, () => 'red') })
  const manifest: ClipManifest = {
    manifestVersion: 2,
    clipBasename: NAME,
    capture: { capturedAt: new Date(0).toISOString(), durationSec: seconds, origin: 'manual' },
    tracks: {},
    moments,
    captions,
  }
  // The camera's recording is blue and a file of its own, which tells it apart from the red game
  // and the lime film.
  if (camera) {
    const file = cameraTracks.pathFor(path)
    mkdirSync(cameraTracks.folder, { recursive: true })
    makeClip(file, { colors: Array.from({ length: seconds }, () => 'blue'), gameHz: null })
    manifest.tracks.facecam = { file, offsetSec: 0 }
  }
  // The manifest has to be written before the library starts, because the clip's id is taken from
  // the library right afterwards.
  await manifests.write(path, manifest)
  await library.start()
  return { path, clipId: library.getClips()[0]?.id ?? '' }
}

const kill = (atSec: number, more: Partial<ManifestMoment> = {}): ManifestMoment => ({
  atSec,
  category: 'kill',
  source: 'gep-event',
  ...more,
})

const pack = (fields: string) => `id: mine\nname: Mine\nschemaVersion: 2\n${fields}`
const TITLE = 'elements: [{ id: title, name: Title, type: text, text: { content: "{label}" } }]\n'
const ON_KILLS = `${TITLE}triggers: [{ elementIds: [title], on: { moment: kill }, durationSec: 1 }]\n`

/**
 * Every template made by pack() has the id mine, so a later call in the same test replaces the
 * earlier template.
 */
async function use(fields: string) {
  expect(await store.save(pack(fields))).toMatchObject({ ok: true })
}

test('a signed-in player’s clip in Neon gets its triple kill and the name at its end', async () => {
  const moments = [kill(10, { category: 'multikill', context: { killCount: 3 } })]
  const { clipId } = await captured({ seconds: 30, moments })
  const request = { clipId, packId: 'neon', handle: ' Kim ' }
  const plan = await openOverlays().planStylePack(request)
  // The multi-kill's film begins at its moment, 10. The name takes the last 5 of 30 seconds, and
  // so starts at 25.
  expect(plan).toMatchObject({
    ok: true,
    overlays: [
      { startSec: 10, durationSec: 2.5 },
      { startSec: 25, durationSec: 5 },
    ],
  })
  expect(await openOverlays().applyStylePack(request)).toMatchObject({ ok: true, expected: 2, enqueued: 2 })
  const texts = asked[0]?.overlays.map(({ elements }) =>
    elements.map((each) => ('text' in each ? each.text.content : '')),
  )
  // The spaces around the handle are gone, and the kill count of 3 has become both a number and
  // words.
  expect(texts).toEqual([['3', 'TRIPLE KILL'], ['Kim']])
})

test('films are laid over the clip at their time, in a new clip beside it', async () => {
  await use(`${ON_KILLS}format: portrait\n`)
  const { path, clipId } = await captured({ moments: [kill(1), kill(3)], camera: true })
  const before = readFileSync(path)
  const overlays = openOverlays()
  expect(await overlays.applyStylePack({ clipId, packId: 'mine' })).toMatchObject({ ok: true, expected: 2 })
  // Both jobs are still running, which makes their films neither staged nor lost.
  expect(await overlays.settleApply(clipId)).toMatchObject({ staged: 0, expected: 2, lost: 0 })

  // One film comes with the service's message, the other one never.
  jobs.set('job-1-0', ready())
  jobs.set('job-1-1', { status: 'FAILED' })
  const film = { jobId: 'job-1-0', clipBasename: NAME, startSec: 0, overlayIndex: 0 }
  // A message with a job id that isn't in this apply's plan must not bring in a film.
  expect(await overlays.collect({ ...film, jobId: 'job-0-0' })).toEqual({ ok: false, reason: 'not-this-apply' })
  expect(await overlays.collect(film)).toMatchObject({ ok: true })
  // A new instance finds the collected film on the disk and learns of the failed job by asking.
  expect(await openOverlays().settleApply(clipId)).toMatchObject({ staged: 1, expected: 2, lost: 1 })
  const { clips } = player.folders
  renameSync(clips, player.at('away')) // with the drive that it lies on
  await library.scan()
  // While the clips are out of reach the apply isn't offered, but its record must outlast the
  // scan, as the list after the folder's return shows.
  expect(await openOverlays().unfinished()).toEqual([])
  // Clears the old path in case a folder has been made there meanwhile, since a rename can't
  // replace one that has files in it.
  rmSync(clips, { recursive: true, force: true })
  renameSync(player.at('away'), clips)
  await library.scan()
  expect(await openOverlays().unfinished()).toMatchObject([{ clipId, status: { staged: 1 } }])

  // Two calls at once share one piece of work: both get the same answer, and onStyled is told a
  // single time.
  const [styled, joined] = await Promise.all([overlays.composite(clipId), overlays.composite(clipId)])
  const output = path.replace('.mp4', '-styled.mp4')
  expect(styled).toMatchObject({ ok: true, output })
  expect(joined).toEqual(styled)
  expect(styledFor).toEqual([account])
  const probe = await probeStreams(ffmpegPath, output)
  expect(probe && videoSize(probe)).toEqual({ width: 1080, height: 1920 })
  // The message gave 0 as the film's start, but the plan has it at the first kill. So lime shows
  // at 1.5, and 0.5 stays red. The lost second film leaves no trace and doesn't stop the clip.
  expect([0.5, 1.5, 2.5].map((sec) => colorAt(output, sec))).toEqual(['red', 'lime', 'red'])
  // At 900 of 1080 pixels across, the film is clear and the clip shows through.
  expect(colorAt(output, 1.5, 900)).toBe('red')
  expect(readFileSync(path).equals(before)).toBe(true)
  expect(await overlays.applyStatus(clipId)).toMatchObject({ expected: null })
  // Each clip has a camera's recording of its own, which goes with it alone.
  expect(await library.deleteClip(clipId)).toBe(true)
  expect(library.findClipAt(output)?.hasFacecam).toBe(true)

  // Neither the record nor its films stay behind once the clip is made.
  expect(readdirSync(player.at('userData', 'overlay-renders'))).toEqual([])
})

test('a clip of no game is not said to be one', async () => {
  await use(`${TITLE.replace('label', 'game')}triggers: [{ elementIds: [title], on: { wholeClip: true } }]\n`)
  const { clipId } = await captured()
  // The library fills in a name for a clip without a game. The template must not print that one,
  // so the element is skipped for want of a game.
  expect(library.findClip(clipId)?.game).toBe('Kestova')
  const plan = await openOverlays().planStylePack({ clipId, packId: 'mine' })
  expect(plan).toMatchObject({ ok: true, overlays: [], skipped: [{ reason: 'missing-context' }] })
})

test('a second template makes a second clip; one for a clip that was cut since makes none', async () => {
  await use(ON_KILLS)
  const { path, clipId } = await captured({ moments: [kill(1)] })
  const overlays = openOverlays()
  async function apply(job: string) {
    expect(await overlays.applyStylePack({ clipId, packId: 'mine' })).toMatchObject({ ok: true })
    jobs.set(job, ready())
    expect(await overlays.settleApply(clipId)).toMatchObject({ staged: 1 })
  }
  // The first styled clip keeps its name, and the second gets a number instead of overwriting it.
  for (const [job, name] of [
    ['job-1-0', '-styled.mp4'],
    ['job-2-0', '-2-styled.mp4'],
  ] as const) {
    await apply(job)
    expect(await overlays.composite(clipId)).toMatchObject({ ok: true, output: path.replace('.mp4', name) })
  }
  await apply('job-3-0')
  // The trim changes the clip's file, while the template's times belong to the one it was planned
  // for. The apply is then dropped, leaving the source and two styled clips.
  expect(await library.trimClip(clipId, 1, 3)).toMatchObject({ ok: true })
  expect(await overlays.composite(clipId)).toEqual({ ok: false, reason: 'clip-changed' })
  expect(await overlays.applyStatus(clipId)).toMatchObject({ expected: null })
  expect(library.getClips()).toHaveLength(3)
})

test.skipIf(!existsSync('/dev/full'))('a clip for which the disk has no room says so', async () => {
  await use('format: portrait\n')
  const { path, clipId } = await captured()
  const overlays = openOverlays()
  expect(await overlays.applyStylePack({ clipId, packId: 'mine' })).toMatchObject({ ok: true })
  // Writing to /dev/full fails as on a full disk. The link has the name of the work file, so
  // ffmpeg's output ends up there.
  symlinkSync('/dev/full', workFileOf(path, '.styled'))
  expect(await overlays.composite(clipId)).toEqual({ ok: false, reason: 'disk-full' })
})

test('films are asked for once more when the first answer was lost', async () => {
  const answers: Answer[] = [
    failed('socket hang up'),
    { ok: true, status: 200, body: answer('/api/render-jobs', NO_FILMS) },
  ]
  // The list holds a failure and then a good answer; a third call would get another failure.
  const call = callThrough(async () => answers.shift() ?? failed('asked too often'))
  expect(await createRenderJobs({ call }).start(NO_FILMS)).toMatchObject({ enqueued: 0 })
})

test('films that the service no longer knows are not waited for', async () => {
  await use(ON_KILLS)
  const { clipId } = await captured({ moments: [kill(1)] })
  const overlays = openOverlays()
  await overlays.applyStylePack({ clipId, packId: 'mine' })
  // From here on the service answers 404 for the job. That counts as lost, where a running job
  // would be waited for.
  jobs.clear()
  expect(await overlays.settleApply(clipId)).toMatchObject({ staged: 0, expected: 1, lost: 1 })
})

test('what another player has begun waits until they are back', async () => {
  await use(ON_KILLS)
  const { clipId } = await captured({ moments: [kill(1)] })
  const overlays = openOverlays()
  expect(await overlays.applyStylePack({ clipId, packId: 'mine' })).toMatchObject({ ok: true })
  // The record stays on the disk under kim and is merely hidden from mo, so switching back is
  // enough to see it again.
  account = 'mo'
  expect([await overlays.unfinished(), await overlays.applyStatus(clipId)]).toMatchObject([[], { expected: null }])
  account = 'kim'
  expect(await overlays.unfinished()).toMatchObject([{ clipId, status: { expected: 1 } }])
})

/**
 * Looks along 80 pixels of one row in the middle of the picture, since a single pixel could fall
 * between two letters.
 */
const isWritten = (file: string, sec: number) =>
  Array.from({ length: 80 }, (_, index) => colorAt(file, sec, 120 + index, 90)).includes('white')

test('captions are drawn in, and can be taken out of the styled clip again', async () => {
  await use(
    'captions: { enabled: true, keepUncaptioned: true, fontSizePx: 300, position: middle, maxWordsPerLine: 1 }\n',
  )
  const { path, clipId } = await captured()
  const overlays = openOverlays()
  const apply = () => overlays.applyStylePack({ clipId, packId: 'mine' })
  // Captions are drawn on this machine, so there is no film to wait for.
  expect(await apply()).toMatchObject({ ok: true, expected: 0 })
  expect(await overlays.composite(clipId)).toEqual({ ok: false, reason: 'no-speech' })

  heard = { ok: true, cues: [{ startSec: 1, endSec: 3, text: 'HHH HHH' }] }
  await apply()
  const output = path.replace('.mp4', '-styled.mp4')
  expect(await overlays.composite(clipId)).toMatchObject({ ok: true, output })
  // The cue runs from 1 to 3, so the moments before and after it must be free of text.
  expect([0.5, 2, 3.5].map((sec) => isWritten(output, sec))).toEqual([false, true, false])
  expect(isWritten(path.replace('.mp4', '-styled-uncaptioned.mp4'), 2)).toBe(false)
  const styled = library.findClipAt(output)
  expect(styled).toMatchObject({ captionCount: 1, hasOriginal: true })
  // The styled clip also keeps a picture without the text, from which captions can be taken out
  // again.
  expect(isWritten((styled && library.captionOriginalFor(styled)) ?? '', 2)).toBe(false)
})

test('a muted clip’s styled versions are silent, too, and have its sound once they are unmuted', async () => {
  await use('captions: { enabled: true, keepUncaptioned: true, fontSizePx: 300, position: middle }\n')
  const { path, clipId } = await captured({ captions: [{ startSec: 0, endSec: 4, text: 'HHH' }] })
  await library.setClipMuted(clipId, true)
  const overlays = openOverlays()
  expect(await overlays.applyStylePack({ clipId, packId: 'mine' })).toMatchObject({ ok: true })
  expect(await overlays.composite(clipId)).toMatchObject({ ok: true })

  for (const [ending, hasText] of [
    ['-styled.mp4', true],
    ['-styled-uncaptioned.mp4', false],
  ] as const) {
    const output = path.replace('.mp4', ending)
    const id = library.findClipAt(output)?.id ?? ''
    // The styled clip takes over the mute, and its file really has no sound, not just a mark in
    // the library.
    expect([library.findClip(id)?.muted, await hasSound(ffmpegPath, output)]).toEqual([true, false])
    await library.setClipMuted(id, false)
    expect([loudnessOf(output, 440), isWritten(output, 2)]).toEqual([expect.closeTo(1, 1), hasText])
  }
  const output = path.replace('.mp4', '-styled.mp4')
  // Going back to the picture without captions must not bring back the silence from the time when
  // the clip was muted.
  expect(await library.revertClip(library.findClipAt(output)?.id ?? '')).toMatchObject({ ok: true })
  expect([loudnessOf(output, 440), isWritten(output, 2)]).toEqual([expect.closeTo(1, 1), false])
})

test('what an assistant orders is planned here, and taken over once it is being rendered', async () => {
  await use(ON_KILLS)
  const { clipId } = await captured({ moments: [kill(1)] })
  const overlays = openOverlays()
  const ordered = { quoteId: QUOTE, clipIds: ['in-the-cloud', 'elsewhere'], packId: 'mine' }
  // This id would lead the request to another path, so it is refused, and the service is told
  // nothing: the list below holds the one plan of the valid order.
  expect(await overlays.assistantQuote({ ...ordered, quoteId: '../jobs' })).toBe(false)
  expect(await overlays.assistantQuote(ordered)).toBe(true)
  expect(toldOfQuote).toMatchObject([
    [
      'plan',
      { pack: { id: 'mine' }, clips: [{ request: { clipBasename: NAME } }, { unavailable: 'not-on-this-computer' }] },
    ],
  ])

  jobs.set('film', ready())
  const film = { overlays: [{ startSec: 1, durationSec: 1 }], jobIds: ['film'], alreadyRendered: ['film'] }
  // The second clip of the order isn't on this computer, so only the first may be adopted.
  quote = {
    packId: 'mine',
    clips: [
      { clipBasename: NAME, ...film },
      { clipBasename: 'other.mp4', ...film },
    ],
  }
  const adopted = [{ clipId, status: { staged: 1, expected: 1 } }]
  expect(await overlays.assistantCatchUp()).toMatchObject(adopted)
  // Adopting the same quote again gives the same result, so it does no harm if a message comes
  // after the catch-up.
  expect(await overlays.assistantAdopt(QUOTE)).toMatchObject(adopted)
  expect(toldOfQuote.at(-1)).toEqual(['adopted', {}])
})

test('a sound plays at its time, in a clip without films', async () => {
  await use(
    `${TITLE}sounds: [{ id: ding, name: Ding, sound: { kestovaSound: ding } }]\n` +
      'triggers: [{ elementIds: [ding], on: { moment: kill } }]\n',
  )
  const { path, clipId } = await captured({ moments: [kill(1)] })
  const overlays = openOverlays()
  // The title has no trigger in this template, which leaves a sound and no film.
  expect(await overlays.applyStylePack({ clipId, packId: 'mine' })).toMatchObject({ ok: true, expected: 0, sounds: 1 })
  expect(await overlays.composite(clipId)).toMatchObject({ ok: true })
  const output = path.replace('.mp4', '-styled.mp4')
  const probe = await probeStreams(ffmpegPath, output)
  expect(probe && audioStreams(probe)).toHaveLength(1)
  // The sound is a tone of 1760 Hz, which the source clip lacks, so its loudness there shows that
  // it was mixed in. There is still one audio stream.
  expect(loudnessOf(output, 1760)).toBeGreaterThan(0.1)
  expect(loudnessOf(path, 1760)).toBeLessThan(0.01)

  isSignedIn = false
  // The sound has to come from the service, and the template has nothing else to lay over the
  // clip.
  expect(await overlays.applyStylePack({ clipId, packId: 'mine' })).toEqual({ ok: false, reason: 'no-overlays' })
})

test('the camera comes back over the clean picture under new films, or goes, or gets its place', async () => {
  const { path, clipId } = await captured({ moments: [kill(1)], camera: true })
  const cameras = createClipCameras(library, {
    ffmpegPath: () => ffmpegPath,
    layout: () => normalizeFacecamLayout(undefined),
    keepsSeparateTrack: () => true,
    borderPicturePath: () => undefined,
  })
  // Draws the camera into the clip itself, so the templates below have to start from the picture
  // without it, or blue would remain in the old place.
  expect(await cameras.handlers.burn({ clipId })).toMatchObject({ ok: true })
  const overlays = openOverlays()
  async function style(fields: string, film?: string) {
    await use(fields)
    expect(await overlays.applyStylePack({ clipId, packId: 'mine' })).toMatchObject({ ok: true })
    if (film) jobs.set(film, ready())
    await overlays.settleApply(clipId)
    const styled = await overlays.composite(clipId)
    if (!styled.ok) throw new Error(styled.reason)
    return styled.output
  }
  // Pixel positions: the first lies where the camera is usually drawn, the second in the corner
  // that the film's lime half covers.
  const [usualPlace, topLeft] = [
    [280, 160],
    [20, 20],
  ] as const
  const look = (file: string, sec: number) => [colorAt(file, sec, ...usualPlace), colorAt(file, sec, ...topLeft)]
  expect(look(path, 1.5)).toEqual(['blue', 'red'])
  expect(look(await style(ON_KILLS, 'job-1-0'), 1.5)).toEqual(['blue', 'lime'])
  // A camera that is enabled but has no times to show is taken out, and lime from the earlier
  // template doesn't carry over.
  expect(look(await style('facecam: { enabled: true, shows: [] }\n'), 1.5)).toEqual(['red', 'red'])
  const box = '{ xPercent: 0, yPercent: 0, widthPercent: 0.25, heightPercent: 0.25 }'
  // The box is the top left quarter of the width and height. The last 2 of 4 seconds start at 2,
  // so at 1 there is no camera at all, and at 3 it is in the corner.
  const moved = await style(`facecam: { enabled: true, box: ${box}, shows: [{ on: { lastSec: 2 } }] }\n`)
  expect([look(moved, 1), look(moved, 3)]).toEqual([
    ['red', 'red'],
    ['red', 'blue'],
  ])
  // The clip has a kill but no goal, so nothing sets off the template.
  await use(ON_KILLS.replace('kill', 'goal'))
  expect(await overlays.applyStylePack({ clipId, packId: 'mine' })).toEqual({ ok: false, reason: 'no-overlays' })
})
