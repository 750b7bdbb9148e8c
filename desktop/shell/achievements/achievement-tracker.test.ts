/*
 * Runs the achievement tracker against a real progress file in a temporary folder and a local HTTP
 * server that records each report. `startTracker` ties them together through `world`, whose
 * account, library and statuses a test may change while the tracker runs. Since the tracker saves
 * and sends after short delays, the tests wait for the file, the log or the reports to reach a
 * state before they take the next step. The last test counts a folder's deeds without a tracker.
 */
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { json } from 'node:stream/consumers'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createServiceApi } from '../../service/service-api.ts'
import { createAchievementTracker } from './achievement-tracker.ts'
import { noDeeds } from './deeds.ts'
import { countLibraryDeeds } from './library-credit.ts'

let folder: string
let file: string
let warn: ReturnType<typeof vi.spyOn>
const closers: (() => Promise<unknown>)[] = []

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'kestova-deeds-'))
  file = join(folder, 'achievement-progress.json')
  // Keeps the log quiet and records it, as some tests check its lines.
  warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(async () => {
  // `splice(0)` also empties the list, so the next test doesn't close these again. The trackers
  // must be finished before their folder is removed.
  for (const close of closers.splice(0)) await close()
  await rm(folder, { recursive: true, force: true, maxRetries: 5 })
  vi.restoreAllMocks()
})

/**
 * Throws while there is no file yet; within `vi.waitFor` that merely means another try.
 */
const stored = () => JSON.parse(readFileSync(file, 'utf8'))

async function startTracker({ library = { ...noDeeds } } = {}) {
  // The tracker reaches this through functions, so a change made here counts from its next
  // question on.
  const world = {
    account: undefined as string | undefined,
    library: async () => library,
    /** What the service answers; the last one stays. */
    statuses: [204],
    reports: [] as Record<string, unknown>[],
  }
  const server = createServer(async (request, response) => {
    const body = (await json(request)) as object
    world.reports.push({ token: request.headers.authorization, ...body })
    // With `[429, 500, 503, 204]` the first three requests each take one away; the fourth finds a
    // single status left and leaves it there.
    response.writeHead((world.statuses.length > 1 ? world.statuses.shift() : world.statuses[0]) ?? 204).end()
  })
  // Port 0 lets the system choose a free one, which is known only once the server listens.
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const tracker = createAchievementTracker({
    folder,
    service: createServiceApi({
      serviceUrl: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
      // Without an account this is undefined, which the service API takes as signed out, so
      // nothing is sent.
      accessToken: () => world.account && `token of ${world.account}`,
    }),
    accountKey: () => world.account,
    // Looks `library` up at each call, so that a test can replace it after the start.
    credit: () => world.library(),
    delays: { sendMs: 20, retryMs: 60, creditMs: 5 },
  })
  closers.push(async () => {
    await tracker.flush() // else it would still write into the folder
    server.close()
  })
  // The account is set first, so that whatever the tracker asks on being told finds the new one.
  const signIn = (account: string) => {
    world.account = account
    tracker.sessionAvailable()
  }
  return { tracker, world, signIn }
}

test('work done signed out goes to the next account; earlier work is credited once and to one account', async () => {
  const { tracker, world, signIn } = await startTracker({
    library: { ...noDeeds, clips: 40, styleSaved: true },
  })
  tracker.recordClip()
  tracker.recordClip()
  // Waits until both clips are stored without an account; signing in sooner would not show that
  // they were kept for the next one.
  await vi.waitFor(() => expect(stored().unattributed.clips).toBe(2))
  signIn('ada')
  await vi.waitFor(() => expect(stored()).toMatchObject({ creditClaimed: true, unattributed: noDeeds }))
  const { deviceId } = stored()
  const hasReported = (account: string, report: object) =>
    vi.waitFor(() => expect(world.reports).toContainEqual({ token: `Bearer token of ${account}`, deviceId, ...report }))
  // 40 and not 42: the two clips recorded while signed out are not added on top of the library's
  // 40.
  await hasReported('ada', { clips: 40, styleSaved: true, backfill: true })
  tracker.recordClip()
  // `toContainEqual` compares whole objects, so this also shows that `styleSaved`, which has not
  // changed, is not reported again.
  await hasReported('ada', { clips: 41, backfill: false })
  signIn('ben')
  tracker.recordVodExported()
  // The second account's report holds its own export and none of the library's 40 clips, which
  // went to the first.
  await hasReported('ben', { vodExported: true, backfill: false })
  ;[{ id: 'a screenshot' }].forEach(tracker.recordSnip)
  await hasReported('ben', { snips: 1, backfill: false })
  // Names its account, so the render counts for `ada` although `ben` is signed in by now.
  tracker.recordStyledRender('ada')
  await vi.waitFor(() =>
    expect(stored().accounts).toMatchObject({ ada: { styledRenders: 1 }, ben: { styledRenders: 0 } }),
  )
})

test('a library that cannot be read is credited at the next sign-in', async () => {
  const { world, signIn } = await startTracker()
  world.library = () => Promise.reject(new Error('busy'))
  signIn('ada')
  // The failed reading must be over before the library is replaced, or the first sign-in might
  // already find the good one.
  await vi.waitFor(() =>
    expect(warn).toHaveBeenCalledWith('[achievements] could not read the library', expect.anything()),
  )
  world.library = async () => ({ ...noDeeds, snips: 3 })
  // Signing in again with the same account is enough for another reading.
  signIn('ada')
  await vi.waitFor(() => expect(stored().accounts.ada).toMatchObject({ snips: 3, reported: { snips: 3 } }))
})

test('a report that fails is sent again, with one line in the log', async () => {
  const { tracker, world, signIn } = await startTracker()
  world.statuses = [429, 500, 503, 204]
  signIn('ada')
  tracker.recordStyledRender()
  // `reported` reaches 1 only with the 204, after the three refusals.
  await vi.waitFor(() => expect(stored().accounts.ada.reported?.styledRenders).toBe(1))
  // Each try carries the same count, so a repeated report cannot add the render twice.
  expect(world.reports.map(({ styledRenders }) => styledRenders)).toEqual([1, 1, 1, 1])
  // The 429 leaves no line, the 500 does, and the 503 that follows it adds no second one.
  expect(warn.mock.calls).toEqual([['[achievements] report failed', 'HTTP 500']])
})

test('a progress file that cannot be read is left alone; one with something else in it begins anew', async () => {
  // A folder in the file's place makes every reading fail, whatever rights the test runs with.
  mkdirSync(file)
  const { tracker, world, signIn } = await startTracker()
  signIn('ada')
  tracker.recordClip()
  await vi.waitFor(() =>
    expect(warn.mock.calls.flat()).toContain('[achievements] progress file unreadable, skipping save'),
  )
  // Even a flush must neither replace what lies there nor send a report.
  await tracker.flush()
  expect([statSync(file).isDirectory(), world.reports]).toEqual([true, []])

  rmSync(file, { recursive: true })
  // Valid JSON, but not an object with progress, so it may be overwritten.
  writeFileSync(file, '[1, 2]')
  // The second clip of this test, yet the count expected below is 1: the one recorded while the
  // file was unreadable is not carried over.
  tracker.recordClip()
  await vi.waitFor(() =>
    expect(stored()).toMatchObject({ deviceId: expect.any(String), accounts: { ada: { clips: 1 } } }),
  )
})

test('the library’s own clips and renders count, its copies do not', async () => {
  const deep = join(folder, 'a', 'b', 'c')
  mkdirSync(join(deep, 'd'), { recursive: true })
  const clip = 'kestova-clip-1766000000000'
  // The two renders are the names that end in `-styled`. The others try a copy's suffix, an
  // unfinished trim, an extension in capitals and a folder four levels down.
  for (const path of [
    join(folder, `${clip}.mp4`),
    join(folder, `${clip}-styled.mp4`),
    join(folder, `${clip}-0a1b2c3d.mp4`),
    join(folder, `${clip}-0a1b2c3d-styled.mp4`),
    join(folder, 'kestova-clip-1766000000009.trimming.mp4'),
    join(deep, 'kestova-clip-1766000000001.MKV'),
    join(deep, 'd', 'kestova-clip-1766000000002.mp4'),
  ])
    writeFileSync(path, '')
  // The first name is also on disk, the second is in the index alone.
  const indexedClips = [`${clip}.mp4`, 'kestova-clip-1766000000003.mp4']
  expect(await countLibraryDeeds({ clipsFolder: folder, indexedClips, snips: 2, hasOwnStyle: false })).toEqual({
    clips: 3,
    styledRenders: 2,
    snips: 2,
    styleSaved: false,
  })
})
