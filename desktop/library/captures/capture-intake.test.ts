/*
 * Runs captures through the intake with a real library and real video files, and checks what is
 * stored and what a failure costs. `witnesses` takes the storing steps from the library and gives
 * fixed answers about the game; a test replaces single ones by spreading over them. One library
 * serves the whole run, so each test uses file names of its own. The last two tests skip the
 * intake and check the cutting and its plan directly.
 */
import { existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { ManifestMoment } from '../../../shared/records/clip-manifest.ts'
import { readMp4Duration } from '../../media/clips/mp4-boxes.ts'
import type { ClipLibrary } from '../clip-library.ts'
import { ownClipId } from '../sources/own-clips.ts'
import { createPlayer, makeClip } from '../test/library-fixture.ts'
import { processCapturedClip, type CaptureWitnesses } from './capture-intake.ts'
import { planExactTrim } from './finish-capture.ts'

const player = createPlayer()
let library: ClipLibrary
beforeAll(async () => {
  library = player.open()
  await library.start()
})
afterAll(async () => {
  await library.scan() // waits for the listing of the last capture, which would make the folders anew
  await library.stop()
  player.remove()
})

/**
 * A function, because `library` has no value until `beforeAll` has run.
 */
const witnesses = (): CaptureWitnesses => ({
  ...library.newCaptures,
  currentSession: () => ({ id: 'session-1', startedAt: 'then', owGameId: '5', handles: { preSec: 3, postSec: 1 } }),
  currentMatch: () => ({ startedAt: 0, id: 'match-1' }),
  resolveGame: async () => ({ name: 'Halo', program: 'halo.exe' }),
  // The middle of the window in seconds: 2000 ms give 1, where the marker is expected below.
  collectMoments: (startMs, endMs): ManifestMoment[] => [
    { atSec: (endMs - startMs) / 2000, category: 'ace', source: 'gep-event' },
    { atSec: 0, category: 'save', source: 'gep-event' },
  ],
  probeMicTrack: async () => undefined,
  traceClipWindow() {},
})

test('a capture comes into the library with its exact length, its game and its moments', async () => {
  // No length is reported, so it is read from the file: 4 s against the 2 s asked for is beyond
  // the tolerance, and the part from 2 to 4 s is kept.
  const stagedPath = await makeClip(join(player.folders.staging, 'kestova-clip-1.mp4'), { seconds: 4 })
  const result = await processCapturedClip(witnesses(), {
    stagedPath,
    targetSec: 2,
    requestedAtMs: Date.UTC(2026, 0, 2),
    origin: 'auto',
    event: 'Ace',
  })
  expect(result).toMatchObject({ ok: true, finalPath: player.clip('kestova-clip-1.mp4'), game: 'Halo' })
  expect(await readMp4Duration(result.finalPath)).toBeCloseTo(2, 1)
  // The list shows `ace` as `multikill`, while `save` gets no marker; the manifest below keeps
  // both moments.
  expect(library.findClipAt(result.finalPath)).toMatchObject({
    title: 'Halo - Ace',
    game: 'Halo',
    capturedAt: '2026-01-02T00:00:00.000Z',
    markers: [{ atSec: 1, category: 'multikill' }],
    match: { id: 'match-1', owGameId: '5' },
    sessionId: 'session-1',
  })
  expect(library.readManifest(result.finalPath)?.moments).toMatchObject([
    { category: 'ace', rank: 0, handles: { preSec: 3, postSec: 1 } },
    { category: 'save', rank: 1 },
  ])
})

test('a clip that the player names while the game may still tell of it keeps that name', async () => {
  const stagedPath = await makeClip(join(player.folders.staging, 'kestova-clip-named.mp4'))
  const path = player.clip('kestova-clip-named.mp4')
  // Runs after the clip has reached its folder and before `describeClip` brings the title made
  // from the event, which must not replace the player's.
  async function collectMoments() {
    await library.scan()
    await library.setClipTitle(ownClipId(path), 'Mine')
    return []
  }
  const request = { stagedPath, targetSec: 2, requestedAtMs: 0, origin: 'auto', event: 'Ace' } as const
  await processCapturedClip({ ...witnesses(), collectMoments }, request)
  expect(library.findClipAt(path)).toMatchObject({ title: 'Mine' })
})

/**
 * Throws at once, even where a promise is expected; the intake catches both kinds of failure.
 */
const fail = () => {
  throw new Error('no service')
}

test('a clip whose game service fails is kept all the same', async () => {
  const stagedPath = await makeClip(join(player.folders.staging, 'kestova-clip-2.mp4'))
  const result = await processCapturedClip(
    {
      ...witnesses(),
      currentSession: fail,
      currentMatch: fail,
      resolveGame: fail,
      collectMoments: fail,
      nameGame: fail,
      describeClip: fail,
    },
    { stagedPath, targetSec: 2, requestedAtMs: 0, origin: 'manual' },
  )
  expect(result).toMatchObject({ ok: true })
  // With `nameGame` and `describeClip` failing too, nothing was stored for the clip, and the list
  // falls back on these names.
  expect(library.findClipAt(player.clip('kestova-clip-2.mp4'))).toMatchObject({ title: 'Untitled', game: 'Kestova' })
})

test.each([
  ['stays', async () => {}, { facecam: { offsetSec: 0 } }],
  ['is deleted meanwhile', async (path: string) => rmSync(path), undefined],
  [
    'is trimmed meanwhile',
    async (path: string) => {
      // The intake refreshes the list only after the tracks are attached, so the clip must be
      // listed here before it can be trimmed.
      await library.scan()
      expect(await library.trimClip(ownClipId(path), 0.5, 2)).toMatchObject({ ok: true })
    },
    { facecam: { offsetSec: 0, inSec: 0.5 } },
  ],
])('all else is known of a clip before its camera is cut, which is kept if the clip %s', async (what, meet, tracks) => {
  const name = `kestova-clip-${what}.mp4`
  const file = library.cameraTracks.pathFor(player.clip(name))
  let known: string | undefined
  const cutCamera = async () => {
    // Read while the camera is being cut: the game is there already because `describeClip` comes
    // before `attachTracks`.
    known = library.readManifest(player.clip(name))?.game?.name
    mkdirSync(dirname(file), { recursive: true })
    writeFileSync(file, 'camera')
    await meet(player.clip(name))
    return { facecam: { file, offsetSec: 0 } }
  }
  const { manifest } = await processCapturedClip(
    { ...witnesses(), attachTracks: ({ clipPath }) => library.addTracks(clipPath, cutCamera) },
    {
      stagedPath: await makeClip(join(player.folders.staging, name)),
      targetSec: 2,
      requestedAtMs: 9000,
      origin: 'manual',
    },
  )
  expect(known).toBe('Halo')
  // For the deleted clip `{}` accepts whatever tracks the manifest has; what counts then is that
  // the camera file is gone.
  expect(manifest?.tracks).toMatchObject(tracks ?? {})
  expect(existsSync(file)).toBe(tracks !== undefined)
})

test('a clip that is lost and cut once more counts once', async () => {
  const kept = await makeClip(join(player.folders.staging, 'kestova-clip-again.mp4'))
  const counted: string[] = []
  // The first file doesn't exist, so `finalize` fails and `onRecorded` isn't called for it.
  for (const stagedPath of [join(player.folders.staging, 'gone.mp4'), kept]) {
    const onRecorded = () => void counted.push(stagedPath)
    const request = { stagedPath, targetSec: 2, requestedAtMs: 0, origin: 'manual' } as const
    await processCapturedClip({ ...witnesses(), onRecorded }, request)
  }
  expect(counted).toEqual([kept])
})

test('a recorder that reports more than it wrote, or a name that is taken, costs no clip', async () => {
  const stagedPath = join(player.folders.staging, 'kestova-clip-3.mp4')
  const names = []
  for (const seconds of [2, 3]) {
    await makeClip(stagedPath, { seconds })
    // 2 s reported as 2.5 s would be cut from 1.5 to 2.5 s, which leaves about 0.5 s. That is less
    // than the 0.6 s the tolerance allows, so the cut is dropped and the whole clip is kept.
    const { finalPath } = await library.newCaptures.finalize({
      stagedPath,
      targetSec: 1,
      replayDurationMs: seconds * 1000 + 500,
    })
    expect(await readMp4Duration(finalPath)).toBeCloseTo(seconds, 1)
    names.push(basename(finalPath))
  }
  // Both recordings had the same staged name; the second gets a number instead of replacing the
  // first.
  expect(names).toEqual(['kestova-clip-3.mp4', 'kestova-clip-3-2.mp4'])
})

// An excess of 400 ms is just within the tolerance, while 410 ms moves the start to 0.41 s. A
// buffer shorter than the target stays whole, and a length of 0 counts as unknown, so the plan has
// no `actualSec`.
test.each([
  [30_400, undefined, { actualSec: 30.4, trim: false }],
  [30_410, undefined, { actualSec: 30.41, trim: true, startSec: 0.41, endSec: 30.41 }],
  [undefined, 25, { actualSec: 25, trim: false }],
  [undefined, 0, { trim: false }],
])('30 s out of a buffer of %s ms, read as %s s', (replayDurationMs, probedDurationSec, plan) => {
  expect(planExactTrim({ targetSec: 30, replayDurationMs, probedDurationSec })).toEqual(plan)
})
