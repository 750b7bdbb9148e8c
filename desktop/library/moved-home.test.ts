/*
 * Checks that what a player has done to clips outlasts a move of the folder that holds them. Each
 * test sets up clips, lets a library start, change things and stop, then renames the folder and
 * looks at the list again. The first two move the player's whole home and open a second library
 * there; the last moves another program's folder while the library is running.
 */
import { copyFileSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { pathId } from './sources/clip-source.ts'
import { ownClipId } from './sources/own-clips.ts'
import { createPlayer, makeClip, nameOf, type Player } from './test/library-fixture.ts'

/** Three clips: one with the camera's recording, one to be muted and one to be hidden. */
async function createHome() {
  const player = createPlayer()
  const [filmed, muted, hidden] = ['filmed.mp4', 'muted.mp4', 'hidden.mp4'].map(player.clip) as [string, string, string]
  await makeClip(filmed)
  copyFileSync(filmed, muted)
  copyFileSync(filmed, hidden)
  const track = player.records.cameraTracks.pathFor(filmed)
  mkdirSync(dirname(track), { recursive: true })
  copyFileSync(filmed, track)
  await player.records.manifests.seed(filmed, { capturedAt: '', durationSec: 2 })
  await player.records.manifests.patch(filmed, { tracks: { facecam: { file: track, offsetSec: 0 } } })
  return { player, filmed, muted, hidden, track }
}

/**
 * Expects the first library to be stopped already. The list is sorted by path, so the order in
 * which clips are found doesn't matter. Removes the moved home itself, which is why its callers
 * don't.
 */
async function listAfterMove({ home }: Player) {
  const place = `${home}-moved`
  renameSync(home, place)
  const moved = createPlayer(place)
  const library = moved.open()
  await library.start()
  const clips = library.getClips().toSorted((a, b) => (a.filePath < b.filePath ? -1 : 1))
  await library.stop()
  moved.remove()
  return clips.map((clip) => [nameOf(clip), clip.muted, clip.hasFacecam])
}

/**
 * hidden.mp4 is missing on purpose: a third row would mean that the clip had come back after the
 * move.
 */
const expected = [
  ['filmed.mp4', false, true],
  ['muted.mp4', true, false],
]

test('a home that moves keeps muted and hidden clips and the recordings of the camera', async () => {
  const { player, muted, hidden } = await createHome()
  const library = player.open({ ffmpegPath: () => undefined }) // the mark alone
  await library.start()
  await library.setClipMuted(ownClipId(muted), true)
  await library.hideClip(ownClipId(hidden))
  await library.stop()
  expect(await listAfterMove(player)).toEqual(expected)
})

test('so does one whose records still name whole paths', async () => {
  const { player, muted, hidden, track } = await createHome()
  const manifest = join(player.at('userData'), 'kestova-manifests', 'filmed.mp4.json')
  // Puts the camera's whole path back into the manifest, whatever form the store wrote it in.
  const stored = JSON.parse(readFileSync(manifest, 'utf8')) as { tracks: { facecam: { file: string } } }
  stored.tracks.facecam.file = track
  writeFileSync(manifest, JSON.stringify(stored))
  player.setSettings({ mutedClipIds: [ownClipId(muted), 'other'], hiddenClipIds: [ownClipId(hidden)] })
  const library = player.open()
  await library.start()
  await library.stop()
  // One start and stop must take the ids of both clips out of the settings. "other" belongs to no
  // clip here and has to stay.
  expect(JSON.parse(readFileSync(player.at('settings.json'), 'utf8'))).toEqual({
    mutedClipIds: ['other'],
    hiddenClipIds: [],
  })
  expect(await listAfterMove(player)).toEqual(expected)
})

test("what the player has made of other programs' clips stays when their folder moves", async () => {
  const player = createPlayer()
  const [here, there] = [player.at('Discord'), player.at('Elsewhere')]
  const [muted, hidden] = ['Chess.mp4', 'Halo.mp4'].map((name) => join(here, name)) as [string, string]
  await makeClip(muted)
  // Both files hold the same bytes, so their content alone can't tell the muted clip from the
  // hidden one.
  copyFileSync(muted, hidden)
  // This id is made from the path, which the move changes; the clip has to stay hidden all the
  // same.
  const formerId = pathId('clip-discord-', hidden)
  // Both folders are listed from the start, so the scan after the move finds the clips without a
  // change of settings.
  player.setSettings({ clipsConsent: 'enabled', discordClipFolders: [here, there], hiddenClipIds: [formerId] })
  const library = player.open()
  await library.start()
  const [clip, ...others] = library.getClips()
  expect(others).toEqual([])
  await library.setClipMuted(clip?.id ?? '', true)
  await library.setClipTitle(clip?.id ?? '', 'Mate')

  renameSync(here, there)
  await library.scan()
  // The list must have exactly one entry, so this also proves that Halo.mp4 is still hidden.
  expect(library.getClips()).toMatchObject([{ filePath: join(there, 'Chess.mp4'), title: 'Mate', muted: true }])
  await library.stop()
  player.remove()
})
