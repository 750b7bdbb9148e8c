/*
 * Checks how automatic clips are kept or given up. The first test collects the text of
 * `playersWorkOn` after each change: the host's own work must leave it as it was, the player's
 * must give a new one. The second asks for a removal during a real trim and again after it.
 */
import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { anyMediaJobRunning } from '../../media/tool/run-process.ts'
import type { ClipLibrary } from '../clip-library.ts'
import { createPlayer, makeClip, type Player } from '../test/library-fixture.ts'

const NAME = 'kestova-clip-1700000000000.mp4'
let player: Player
let library: ClipLibrary

beforeEach(async () => {
  player = createPlayer()
  mkdirSync(player.folders.clips, { recursive: true })
  writeFileSync(player.clip(NAME), 'a video')
  library = player.open()
  await library.start()
})
afterEach(async () => {
  await library.stop()
  player.remove()
})

test("what the player makes of an automatic clip is told from the host's own work on it", async () => {
  const clip = { path: player.clip(NAME) }
  const { automaticClips } = library
  const { index, ledger, manifests } = player.records
  const states = [automaticClips.playersWorkOn(clip)]
  const noteAfter = async (change: Promise<unknown>) => {
    await change
    states.push(automaticClips.playersWorkOn(clip))
  }
  const original = { savedAt: '2023-11-14T22:13:20.000Z' }
  // `playersWorkOn` doesn't read `cameraFree`, so an original that has nothing else leaves the
  // text alone.
  await noteAfter(index.patch(clip.path, { original: { ...original, cameraFree: true } }))
  expect(states[1]).toBe(states[0])
  const id = library.getClips()[0]?.id ?? ''
  // An imported clip is linked to the cloud as well, but that link is no upload by the player.
  await library.transfers.importClipToCloud(id)
  await noteAfter(ledger.link(clip.path, 'cloud-clip'))
  expect(states[2]).toBe(states[0])
  await ledger.unlink(clip.path)
  // After this upload the clip no longer passes for an imported one, so the same link counts
  // below.
  await library.transfers.uploadClipToCloud(id)
  await noteAfter(library.setClipTitle(id, 'The best one'))
  await noteAfter(index.patch(clip.path, { original: { ...original, window: { startSec: 1, endSec: 5 } } }))
  await noteAfter(ledger.link(clip.path, 'cloud-clip'))
  await manifests.seed(clip.path, { capturedAt: '', durationSec: 9 })
  await noteAfter(manifests.patch(clip.path, { captions: [{ startSec: 0, endSec: 1, text: 'Wow' }] }))
  // Seven texts, of which the first three are equal; title, window, link and captions each add a
  // new one, which makes five.
  expect(new Set(states).size).toBe(5)
})

test('an automatic clip that gives way is deleted, but not in the middle of an edit', async () => {
  const clip = { path: await makeClip(player.clip(NAME)) }
  await library.scan()
  const id = library.getClips()[0]?.id ?? ''
  const trim = library.trimClip(id, 0, 1)
  // Without this wait the removal could come before the trim holds its lock, and would delete the
  // clip.
  await vi.waitFor(() => expect(anyMediaJobRunning()).toBe(true))
  await library.automaticClips.removeClip(clip)
  expect(await trim).toMatchObject({ ok: true })
  expect(existsSync(clip.path)).toBe(true)
  await library.automaticClips.removeClip(clip)
  expect(existsSync(clip.path)).toBe(false)
  expect(library.automaticClips.playersWorkOn(clip)).toBeUndefined()
})
