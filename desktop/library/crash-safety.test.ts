/*
 * Kills an edit at one change after another and checks that a restarted library has lost nothing.
 * A player is prepared once for each edit, and each run works on a copy of it: a child process
 * gets the number of the change, and afterwards the library is opened again on the same folders
 * and its clip inspected. The numbers rise until a child comes through alive, which means that the
 * edit has no further step to be killed at.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { cpSync, existsSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { join, relative } from 'node:path'
import { fileURLToPath } from 'node:url'
import { build } from 'vite'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { newTempFolder, OTHER_DRIVE } from '../files/test/temp-folder.ts'
import { readMp4Duration } from '../media/clips/mp4-boxes.ts'
import { audioStreams, probeStreams } from '../media/tool/probe-streams.ts'
import { ownClipId } from './sources/own-clips.ts'
import { createPlayer, ffmpeg, filesBelow, makeClip, type Player } from './test/library-fixture.ts'
import { edits, type EditName } from './test/sample-edits.ts'

const NAME = 'kestova-clip-1700000000000.mp4'
const RUNS_AT_ONCE = 3
const LATE = 'a drive that came after the start'

const samples = createPlayer()
const crashingEdit = samples.at('crashing-edit.js')

beforeAll(async () => {
  await makeClip(samples.at('clip.mp4'), { audioStreams: 2 })
  await makeClip(samples.at('burned.mp4'), { seconds: 1 })
  // One file starts several times faster than a tree of sources.
  await build({
    configFile: false,
    logLevel: 'silent',
    ssr: { noExternal: true, external: ['better-sqlite3'] },
    build: {
      ssr: fileURLToPath(new URL('test/crashing-edit.ts', import.meta.url)),
      outDir: samples.home,
      emptyOutDir: false,
    },
  })
  // Lets Node load the built `.js` file as an ES module.
  writeFileSync(samples.at('package.json'), '{ "type": "module" }')
})
afterAll(samples.remove)

/**
 * The link to the other drive must be there before the library opens. The library is stopped at
 * the end so that no copy is taken while it is still at work.
 */
async function prepare(name: EditName, place: string): Promise<Player> {
  const player = createPlayer()
  if (place === LATE) symlinkSync(newTempFolder('drive', OTHER_DRIVE), player.folders.staging)
  cpSync(samples.at('burned.mp4'), player.at('burned.mp4'))
  cpSync(samples.at('clip.mp4'), player.clip(NAME))
  const library = player.open()
  await library.start()
  const clip = library.getClips()[0]
  const edit = edits[name]
  if (clip && 'prepare' in edit) await edit.prepare(library, clip, player)
  await library.stop()
  return player
}

const idOf = ({ clip }: Player) => ownClipId(clip(NAME))

/** Another player with the same clip. Manifests and settings know it by its whole path. */
function copyOf(prepared: Player): Player {
  const player = createPlayer()
  cpSync(prepared.home, player.home, { recursive: true, preserveTimestamps: true })
  for (const name of filesBelow(player.home).filter((each) => /\.json(\.original)?$/.test(each))) {
    const text = readFileSync(player.at(name), 'utf8')
    // The clip's id is derived from its path, so a new home brings a new id. Both must be
    // replaced, or the copied records would still speak of the prepared player's clip.
    writeFileSync(player.at(name), text.replaceAll(prepared.home, player.home).replaceAll(idOf(prepared), idOf(player)))
  }
  return player
}

/** Answers whether the edit was killed on the way. */
async function crash({ home }: Player, name: EditName, change: number) {
  const child = spawn(process.execPath, [crashingEdit, home, name, String(change)], {
    stdio: ['ignore', 'ignore', 'pipe'],
  })
  let errors = ''
  child.stderr.on('data', (text: Buffer) => (errors += text.toString()))
  // Waits for 'close' rather than 'exit', because stderr may still hold output when the process
  // ends.
  const [code, signal] = (await once(child, 'close')) as [number | null, string | null]
  if (signal !== 'SIGKILL' && code !== 0) throw new Error(errors)
  return signal === 'SIGKILL'
}

/**
 * The clip must be listed and play, its facts must fit its file, and its first version must still be there, unless the
 * edit is for good.
 */
async function checkAfterRestart(player: Player, name: EditName) {
  const library = player.open()
  await library.start()
  const [clip, ...others] = library.getClips()
  expect(others).toEqual([])
  if (!clip) throw new Error('the clip is gone')
  const { filePath, id } = clip
  const probe = await probeStreams(ffmpeg, filePath)
  expect(probe?.streams.some(({ kind }) => kind === 'video')).toBe(true)

  const { cameraTracks, index, manifests } = player.records
  const original = index.read(filePath)?.original
  const sounds = probe ? audioStreams(probe).length : 0
  const isSilent = sounds === 0
  // Holds on either side of the crash: the record says that the sound was stripped exactly when
  // the file has no audio stream left.
  expect(original?.audioStripped === true).toBe(isSilent)
  // A clip is marked before its sound goes.
  expect(clip.muted).toBe(isSilent || (name === 'mute' && clip.muted))
  const { capture, tracks } = manifests.read(filePath) ?? {}
  const isCapture = capture !== undefined && !capture.seeded
  // The mic's stream may be named only while a recorded clip has both of its streams. After a
  // finished mute `sounds` is 0, so the index must be gone as well.
  expect(tracks?.micStreamIndex !== undefined).toBe(isCapture && sounds === 2)
  const isShorter = ((await readMp4Duration(filePath)) ?? 0) < 1.5
  const track = tracks?.facecam
  expect(!track || (track.file === cameraTracks.pathFor(filePath) && existsSync(track.file))).toBe(true)
  // Once the camera track is gone, this edit has gone through, and the burned version is the
  // expected one. After an earlier crash the track is still there, and the clip must come back
  // like after any other edit.
  const isForGood = name === 'cameraForGood' && !track
  // A file below 1.5 seconds, such as the one-second `burned.mp4`, needs a reason on record, and a
  // longer one must not have any.
  expect(original?.window !== undefined || original?.cameraFree === true || isForGood).toBe(isShorter)

  if (clip.hasOriginal) await library.revertClip(id)
  const expected = samples.at(isForGood ? 'burned.mp4' : 'clip.mp4')
  // Compares bytes, so a first version that had been encoded again would fail too.
  expect(readFileSync(filePath).equals(readFileSync(expected))).toBe(true)
  // Apart from the clip, only the reserve may remain; any other file that the killed edit left
  // behind fails the check.
  const left = filesBelow(player.folders.clips).filter((path) => path !== join('.staging', 'reserve'))
  expect(left).toEqual([relative(player.folders.clips, filePath)])
  await library.stop()
}

test.each([
  ...(Object.keys(edits) as EditName[]).map((name) => [name, 'the usual drive'] as const),
  ...(existsSync(OTHER_DRIVE) ? [['trim', LATE] as const] : []),
])(
  'a crash at any step of "%s" on %s costs nothing',
  async (name, place) => {
    const prepared = await prepare(name, place)
    let next = 1
    let isOver = false
    async function crashAtEachStep() {
      while (!isOver) {
        // Taken and raised with no wait in between, so the three runners begin with 1, 2 and 3 and
        // no change is tried twice.
        const change = next
        next += 1
        const player = copyOf(prepared)
        // `isOver` is read only after the wait. Read before it, an old false could overwrite the
        // true that another runner has set meanwhile. The run that came through alive is checked
        // as well.
        isOver = !(await crash(player, name, change)) || isOver
        await checkAfterRestart(player, name)
        player.remove()
      }
    }
    await Promise.all(Array.from({ length: RUNS_AT_ONCE }, crashAtEachStep))
    prepared.remove()
    // Guards against a test that kills nothing: if the first three children all came through,
    // `next` would stop at 4.
    expect(next).toBeGreaterThan(8)
  },
  120_000,
)
