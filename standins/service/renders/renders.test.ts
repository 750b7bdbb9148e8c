/*
 * Runs a real service on a temporary data folder and follows renders through its HTTP interface,
 * from the request over the queue to the pixels of the encoded video. Setup signs in one player
 * and uploads one picture, whose id goes into the requests that the tests build. The tests share
 * this service and its stored films, and run in order: the first one restarts the service and
 * replaces the shared session, and later ones can meet films made before. One test calls the
 * division into pieces directly, without the service.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { elementSchema } from '../../../shared/style-packs/pack.ts'
import type { RenderJobAnswer, RenderJobRequest } from '../../../shared/style-packs/render-request.ts'
import { type RunningService, startService } from '../service.ts'
import { callAs, type Session, signInAs } from '../sign-in-as.ts'
import { piecesOf } from './overlay-film.ts'

const WHITE_PIXEL = 'R0lGODdhAQABAIAAAP///////ywAAAAAAQABAAACAkQBADs='
const FRAMES = 75
const [WIDTH, HEIGHT] = [640, 360]

let folder: string
let service: RunningService
let player: Session
let pictureId: string

/**
 * Port 0 lets the system choose a free port, so the address can change with a restart and must be
 * read from the service each time. The data folder stays the same, which is how a second start
 * finds the jobs of the first.
 */
const start = () => startService({ port: 0, dataFolder: join(folder, 'service'), films: false, controls: true })

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'kestova-renders-'))
  service = await start()
  player = await signInAs(service.url, 'email|player-mirelle')
  const body = new FormData()
  body.set('file', new File([Buffer.from(WHITE_PIXEL, 'base64')], 'white.gif'))
  // No content type is set here, because fetch must add the one with the boundary of the form
  // itself.
  const headers = { authorization: `Bearer ${player.access_token}` }
  const answer = await fetch(`${service.url}/api/style-assets`, { method: 'POST', body, headers })
  pictureId = (await read<{ id: string }>(answer)).id
})
afterAll(async () => {
  await service.close()
  rmSync(folder, { recursive: true })
})

const read = async <Body>(response: Response) => (await response.json()) as Body

/**
 * Needs the uploaded picture's id, so call it only after the setup. The elements last as long as
 * the frames: 75 frames at 30 per second give 2.5 seconds. Another number of frames gives another
 * film name, as that is a hash of elements and frame.
 */
function requestOf(durationInFrames = FRAMES): RenderJobRequest {
  const durationSec = durationInFrames / 30
  const text = { content: 'TRIPLE KILL', sizeUnits: 200, color: '#FF0000' }
  const elements = [
    { id: 'title', name: 'Title', type: 'text', text },
    { id: 'dot', name: 'Dot', type: 'circle', anchor: 'bottom-right', sizeUnits: 200, fill: '#00FF0080', exit: 'none' },
    { id: 'logo', name: 'Logo', type: 'image', anchor: 'top', assetId: pictureId },
  ].map((element) => ({ ...elementSchema.parse(element), fromSec: 0, durationSec }))
  const frame = { width: WIDTH, height: HEIGHT, fps: 30, durationInFrames }
  return {
    clipBasename: 'ace.mp4',
    packId: 'kills',
    packHash: '0'.repeat(64),
    overlays: [{ overlayIndex: 0, startSec: 10, elements, frame }],
    sounds: [{ ref: { kestovaSound: 'deep-hit' }, startSec: 10, playedSec: 30, gain: 1 }],
  }
}

/**
 * Asks every 100 ms until the job has left the queue, with success or failure. It has no limit of
 * its own, so a job that stays queued ends only with the test's timeout. The default owner is read
 * at each call and is therefore the session after the restart.
 */
async function finished(jobId: string, owner = player) {
  for (;;) {
    const job = await read<{ status: string; result?: string }>(
      await callAs(service.url, `GET /api/jobs/${jobId}`, owner),
    )
    if (job.status !== 'QUEUED') return job
    await new Promise((done) => setTimeout(done, 100))
  }
}

test('an overlay becomes a transparent video, even if the service is restarted meanwhile', async () => {
  const first = await read<RenderJobAnswer>(await callAs(service.url, 'POST /api/render-jobs', player, requestOf()))
  expect(first).toMatchObject({ enqueued: 1, alreadyRendered: [], sounds: [{ index: 0, playedSec: 1.8 }] })
  // Closing leaves an unfinished job QUEUED, and the next start puts such jobs in line again.
  await service.close()
  service = await start()
  player = await signInAs(service.url, 'email|player-mirelle')

  const { status, result = '{}' } = await finished(first.jobIds[0] ?? '')
  expect(status).toBe('SUCCEEDED')
  const film = join(folder, 'film.webm')
  writeFileSync(film, Buffer.from(await (await fetch(JSON.parse(result).url)).arrayBuffer()))
  // The decoder is named before the input because ffmpeg's own VP9 decoder drops the transparency.
  // Raw RGBA takes 640 × 360 × 4 = 921,600 bytes a frame, about 69 MB for 75 frames, far above
  // Node's usual output limit.
  const pixels = execFileSync(
    process.env['KESTOVA_FFMPEG'] ?? 'ffmpeg',
    ['-v', 'error', '-c:v', 'libvpx-vp9', '-i', film, '-pix_fmt', 'rgba', '-f', 'rawvideo', '-'],
    { maxBuffer: 2 ** 28 },
  )
  expect(pixels.length / (WIDTH * HEIGHT * 4)).toBe(FRAMES)
  const pixel = (frame: number, x: number, y: number) => [
    ...pixels.subarray(((frame * HEIGHT + y) * WIDTH + x) * 4).subarray(0, 4),
  ]
  const row = Array.from({ length: WIDTH }, (_, x) => pixel(37, x, HEIGHT / 2))
  expect(row.some(([red = 0, green = 0, , alpha = 0]) => red > 240 && green < 20 && alpha > 250)).toBe(true)
  expect(pixel(37, 20, 20)[3], 'beside the text').toBe(0)
  expect(
    pixel(37, WIDTH / 2, 2).every((value) => value > 250),
    'the picture’s upper edge',
  ).toBe(true)
  expect(pixel(0, WIDTH / 2, HEIGHT / 2)[3], 'before it has come').toBe(0)
  // The dot has no exit, so it must still be there in the last frame. Its alpha of hex 80 is 128;
  // the tolerance is for the lossy encoding.
  const [, green = 0, , alpha = 0] = pixel(FRAMES - 1, WIDTH - 33, HEIGHT - 33)
  expect([green > 240, Math.abs(alpha - 128) < 4]).toEqual([true, true])

  // The same content gives the same film name, so the new job succeeds at once without drawing.
  const again = await read<RenderJobAnswer>(await callAs(service.url, 'POST /api/render-jobs', player, requestOf()))
  expect(again.alreadyRendered).toEqual(again.jobIds)
})

test('a still picture is only encoded briefly, and no frame is lost', () => {
  // At 30 fps a piece has at least 15 frames, and 3571 / 15 is capped at 30 repeats. That gives
  // 119 frames shown 30 times, with 1 left over. The pieces hold 2, 119 and 3 frames: 124 are
  // encoded, and 2 + 3570 + 3 = 3575 are shown.
  const shots = [1, 1, 3571, 1, 1].map((count, picture) => ({ picture, count }))
  const pieces = piecesOf(shots, 30)
  const lengths = pieces.map(({ shots: held }) => held.reduce((sum, { count }) => sum + count, 0))
  expect(lengths.reduce((sum, length) => sum + length, 0)).toBeLessThan(200)
  expect(pieces.reduce((sum, { repeats }, index) => sum + repeats * (lengths[index] ?? 0), 0)).toBe(3575)
})

test("no player waits for another player's renders", async () => {
  const { overlays, ...rest } = requestOf()
  // With 144 times the pixels of the small video, this one should still be in work when the other
  // player's is done.
  const size = { width: 7680, height: 4320 }
  const large = { ...rest, overlays: overlays.map((each) => ({ ...each, frame: { ...each.frame, ...size } })) }
  const first = await read<RenderJobAnswer>(await callAs(service.url, 'POST /api/render-jobs', player, large))
  const other = await signInAs(service.url, 'email|player-brandt')
  const small = requestOf(FRAMES - 1)
  const { jobIds } = await read<RenderJobAnswer>(await callAs(service.url, 'POST /api/render-jobs', other, small))
  expect(await finished(jobIds[0] ?? '', other)).toMatchObject({ status: 'SUCCEEDED' })
  const later = await callAs(service.url, `GET /api/jobs/${first.jobIds[0]}`, player)
  expect(await later.json()).toMatchObject({ status: 'QUEUED' })
})

test("only its player can see a job, and videos can't last for hours or show whole books", async () => {
  const stranger = await signInAs(service.url, 'email|player-brandt')
  const { jobIds } = await read<RenderJobAnswer>(
    await callAs(service.url, 'POST /api/render-jobs', player, requestOf()),
  )
  // A job of someone else gets the same answer as one that doesn't exist.
  expect((await callAs(service.url, `GET /api/jobs/${jobIds[0]}`, stranger)).status).toBe(404)
  expect((await callAs(service.url, 'POST /api/render-jobs', player, requestOf(30 * 3600))).status).toBe(400)
  const book = requestOf(3600)
  const { elements } = book.overlays[0]!
  for (const element of elements) if ('text' in element) element.text!.content = 'x'.repeat(8000)
  // The title is added twice more, which makes three texts of 8000 letters in one overlay.
  elements.push(elements[0]!, elements[0]!)
  expect((await callAs(service.url, 'POST /api/render-jobs', player, book)).status).toBe(400)
})

test('only so many long texts wait to be drawn', async () => {
  const writer = await signInAs(service.url, 'email|player-tamsin')
  const { overlays, ...rest } = requestOf(1)
  const [overlay] = overlays
  const title = overlay!.elements.find(({ type }) => type === 'text')
  const long = { ...title, text: { content: 'x'.repeat(8000) } }
  // Each film has 24 × 8000 = 192,000 letters. Nine make 1,728,000, below the limit of 2,000,000
  // for one player; five more would make 2,688,000 while the first still wait. The differing start
  // times keep the films of one request distinct, otherwise finishing one would finish them all.
  const ask = (count: number) => {
    const films = Array.from({ length: count }, (_, fromSec) =>
      Array.from({ length: 24 }, () => ({ ...long, fromSec })),
    )
    const request = { ...rest, overlays: films.map((elements) => ({ ...overlay, elements })) }
    return callAs(service.url, 'POST /api/render-jobs', writer, request)
  }
  expect((await ask(9)).status).toBe(200)
  expect((await ask(5)).status).toBe(429)
})

test("an assistant's order is planned by the player's computer, started, and taken over once", async () => {
  const order = { player: 'mirelle', clipIds: ['clip-1'], packId: 'kills' }
  const { quoteId } = await read<{ quoteId: string }>(
    await callAs(service.url, 'POST /__test/assistant-order', undefined, order),
  )
  const quote = `/api/render-quotes/${quoteId}`
  // Until a plan has set the template and format, there is no render to show.
  expect((await callAs(service.url, `GET ${quote}`, player)).status).toBe(404)
  const plan = {
    pack: { id: 'kills', name: 'Kills', format: 'source' },
    packs: [],
    clips: [
      { clipId: 'clip-1', request: requestOf(), skipped: 0 },
      { clipId: 'clip-2', unavailable: 'no-overlays', skipped: 1 },
    ],
  }
  const stranger = await signInAs(service.url, 'email|player-brandt')
  // The stranger is refused before anything changes, so the order can still be planned by its
  // owner.
  expect((await callAs(service.url, `POST ${quote}/plan`, stranger, plan)).status).toBe(404)
  expect((await callAs(service.url, `POST ${quote}/plan`, player, plan)).status).toBe(204)
  const unadopted = async () => (await callAs(service.url, 'GET /api/render-quotes/unadopted', player)).json()
  expect(await unadopted()).toEqual([quoteId])
  expect(await (await callAs(service.url, `GET ${quote}`, player)).json()).toMatchObject({
    packId: 'kills',
    clips: [
      { clipBasename: 'ace.mp4', overlays: [{ startSec: 10, durationSec: 2.5 }], sounds: [{ startSec: 10, gain: 1 }] },
    ],
  })
  await callAs(service.url, `POST ${quote}/adopted`, player, {})
  expect(await unadopted()).toEqual([])
})
