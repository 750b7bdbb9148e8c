import { existsSync } from 'node:fs'
import { join, posix } from 'node:path'
import { patched, type Patch } from '../../../shared/defined.ts'
import { freePath } from '../../files/capture-names.ts'
import { findMoved, isSamePrint, printOf, type FilePrint } from '../../files/file-print.ts'
import { clipName, isClipsDriveThere } from '../../files/media-folders.ts'
import { copyBytes, moveFile } from '../../files/move-file.ts'
import type { LibraryCore } from '../library-core.ts'
import { withCameraTrack } from '../manifests/cut-manifest.ts'
import type { ClipRewrites } from '../rewrites/clip-rewrites.ts'
import type { KeptOriginals } from '../rewrites/kept-originals.ts'
import type { ClipFiles } from '../sources/clip-files.ts'
import { ownClipId } from '../sources/own-clips.ts'
import { isInPlace, type ClipEntries, type ClipEntry } from './clip-index.ts'
import { createTakeOverMarks } from './take-over-marks.ts'

/*
 * Players sort and rename their clips in the file manager. What is kept of a clip lies under the clip's name, and
 * follows in three steps:
 *
 *   1. the entry goes to the new name and notes the old one
 *   2. all else goes from the old name to the new one
 *   3. the entry forgets the old name
 *
 * The second step may be done twice: after a crash it simply runs again.
 */

const DAY_MS = 24 * 3_600_000

type Files = ReadonlyMap<string, FilePrint>
/** From one name to another. */
type Move = readonly [from: string, to: string]

const saysNothing = (entry: ClipEntry) => Object.keys(entry).every((key) => key === 'file')

/**
 * Players move and rename clips in the file manager. This moves what is stored about them to the files' new names. To
 * be called before every scan. Returns the ids of clips that must wait for the next call, because they were moved
 * during an edit.
 */
export type FollowClips = () => Promise<readonly string[]>

export function createFollowClips(
  core: Pick<LibraryCore, 'cameraTracks' | 'clips' | 'folders' | 'index' | 'ledger' | 'manifests' | 'now' | 'settings'>,
  originals: Pick<KeptOriginals, 'pathFor'>,
  rewrites: Pick<ClipRewrites, 'isUnderWay'>,
  clipFiles: Pick<ClipFiles, 'read'>,
): FollowClips {
  const { cameraTracks, clips, folders, index, ledger, manifests } = core
  const pathOf = (name: string) => join(folders.clips, name)
  const idOf = (name: string) => ownClipId(pathOf(name))
  const isUnderWay = (name: string) => rewrites.isUnderWay(pathOf(name))

  /**
   * Whether the entry of a missing clip may go to this name. Files of which nothing is stored yet count, too: one may
   * be a copy that the player made before deleting the clip.
   */
  function isFree(name: string, entries: ClipEntries, files: Files) {
    const entry = entries[name]
    return !entry || (saysNothing(entry) && isInPlace(entry, files.get(name)) && !manifests.read(pathOf(name)))
  }

  function findMoves(entries: ClipEntries, files: Files): Move[] {
    const lost = Object.entries(entries).flatMap(([name, entry]) =>
      entry.file && !entry.movedFrom && !isInPlace(entry, files.get(name)) ? [{ path: name, ...entry.file }] : [],
    )
    if (lost.length === 0) return []
    const strays = [...files].filter(
      ([name, print]) => isFree(name, entries, files) || !isInPlace(entries[name], print),
    )
    const moved = findMoved(
      lost,
      strays.map(([name, { size }]) => ({ path: pathOf(name), size })),
    )
    return [...moved].map(([path, { path: from }]) => [from, clipName(folders, path)])
  }

  /** The parked manifest is changed first: once the main one names the new place, all of this counts as done. */
  async function bringCamera(from: string, clip: string) {
    const place = cameraTracks.pathFor(clip)
    const manifest = manifests.read(clip)
    const track = manifest?.tracks.facecam?.file
    if (!track || track === place) return
    const isOwn = track === cameraTracks.pathFor(from) // in older versions, captioned copies shared their clip's
    if (existsSync(track)) await (isOwn ? moveFile : copyBytes)(track, place)
    const parked = manifests.readParked(clip)
    if (parked)
      await manifests.park(
        clip,
        withCameraTrack(parked, () => place),
      )
    await manifests.patch(
      clip,
      withCameraTrack(manifest, () => place),
    )
  }

  async function bringAlong(from: string, to: string) {
    await manifests.move(from, to)
    await bringCamera(from, to)
    await bringOriginal(from, to)
  }

  /** Never replaces an original: if the first one was locked, the clip may have been edited and got a new one since. */
  async function bringOriginal(from: string, to: string) {
    const [old, place] = [originals.pathFor(from), originals.pathFor(to)]
    if (existsSync(old) && !existsSync(place)) await moveFile(old, place)
  }

  const patchEntries = (patches: ReadonlyMap<string, Patch<ClipEntry>>) =>
    index.update((now) => ({
      ...now,
      ...Object.fromEntries([...patches].map(([name, patch]) => [name, patched(now[name] ?? {}, patch)])),
    }))

  async function finishMoves() {
    const done: Move[] = []
    for (const [to, { movedFrom: from }] of Object.entries(index.entries())) {
      if (from === undefined) continue
      try {
        await bringAlong(pathOf(from), pathOf(to))
        done.push([from, to])
      } catch (error) {
        console.warn(`[media] what belongs to ${to} could not follow it yet`, error)
      }
    }
    if (done.length === 0) return
    await ledger.move(new Map(done.map(([from, to]) => [pathOf(from), pathOf(to)])))
    await patchEntries(new Map(done.map(([, to]) => [to, { movedFrom: undefined }])))
  }

  /** False when the index could not be written. */
  function move(moves: readonly Move[]) {
    const names = new Map(moves)
    const places = new Set(names.values())
    const ids = new Set(moves.map(([from]) => idOf(from)))
    // Taken off the list until the scan finds them at their new place, because changes that are stored under the old
    // name would be lost.
    clips.replace(clips.all.filter(({ id }) => !ids.has(id)))
    return index.update((now) =>
      Object.fromEntries(
        Object.entries(now).flatMap(([name, entry]) => {
          const to = names.get(name)
          if (to !== undefined) return [[to, { ...entry, movedFrom: name }]]
          return places.has(name) ? [] : [[name, entry]]
        }),
      ),
    )
  }

  /** A name that neither a clip nor an entry has. */
  function spareName(name: string) {
    const entries = index.entries()
    const isTaken = (path: string) => existsSync(path) || entries[clipName(folders, path)] !== undefined
    return clipName(folders, freePath(folders.clips, name, isTaken))
  }

  /** Answers the moves that must wait. */
  async function followFiles(files: Files): Promise<readonly Move[]> {
    for (;;) {
      const entries = index.entries()
      const moves = findMoves(entries, files)
      // Clips whose files couldn't all be moved yet. Their names must stay free, and the rest is moved later.
      const unfinished = new Set(
        Object.entries(entries).flatMap(([to, { movedFrom }]) => (movedFrom ? [movedFrom, to] : [])),
      )
      const possible = moves.filter((names) => !unfinished.has(names[1]) && !names.some(isUnderWay))
      const free = possible.filter(([, to]) => isFree(to, entries, files))
      // Clips may have swapped their names. So entries whose name is needed get a spare name first.
      const leaving = new Set(free.map(([from]) => from))
      const wanted = possible.map(([, to]) => to).filter((name) => !leaving.has(name) && !isFree(name, entries, files))
      const next = [...free, ...wanted.map((name): Move => [name, spareName(name)])]
      if (next.length === 0 || !(await move(next))) return moves
      await finishMoves()
    }
  }

  /**
   * In older versions, the key of an entry was the file's name without its folder. A clip in a subfolder takes over
   * such an entry.
   */
  async function adopt(name: string): Promise<ClipEntry> {
    const [clip, former] = [pathOf(name), pathOf(posix.basename(name))]
    const entry = index.read(former)
    if (clip === former || !entry || entry.file || entry.missingSince) return {}
    await manifests.copy(former, clip)
    await manifests.park(clip, manifests.readParked(former))
    if (!existsSync(former)) await bringOriginal(former, clip)
    const original = existsSync(originals.pathFor(clip)) ? entry.original : undefined
    return patched(entry, { original, hidden: undefined, muted: undefined })
  }

  async function noteFiles(files: Files, isWaiting: (name: string) => boolean) {
    const entries = index.entries()
    const isLeftAlone = (name: string) => isWaiting(name) || isUnderWay(name)
    const patches = new Map<string, Patch<ClipEntry>>()
    // A copy that was made in the file manager is the same player's.
    const owners = new Map(
      Object.values(entries).flatMap(({ file, owner }) => (file && owner ? [[file.size, owner]] : [])),
    )
    for (const [name, file] of files) {
      const entry = entries[name]
      if (isLeftAlone(name) || (entry && !entry.missingSince && isSamePrint(entry.file, file))) continue
      const owner = entry?.owner ?? owners.get(file.size)
      const known = { ...(owner && { owner }), ...(!entry && (await adopt(name))) }
      patches.set(name, { ...known, file, missingSince: undefined })
    }
    const missingSince = new Date(core.now()).toISOString()
    for (const [name, entry] of Object.entries(entries))
      if (!files.has(name) && !entry.missingSince && !isLeftAlone(name)) patches.set(name, { missingSince })
    if (patches.size > 0) await patchEntries(patches)
  }

  /** Restarts the count of days for which clips are missing, because their whole drive isn't there. */
  async function countAnew() {
    const now = core.now()
    const isDayOld = ({ missingSince }: ClipEntry) => missingSince && now - Date.parse(missingSince) > DAY_MS
    const names = Object.entries(index.entries()).flatMap(([name, entry]) => (isDayOld(entry) ? [name] : []))
    const missingSince = new Date(now).toISOString()
    if (names.length > 0) await patchEntries(new Map(names.map((name) => [name, { missingSince }])))
  }

  const takeOverMarks = createTakeOverMarks(core)
  let hasTakenOver = false
  return async function followClips() {
    if (!(await isClipsDriveThere(folders))) {
      await countAnew()
      return []
    }
    if (!hasTakenOver) await takeOverMarks() // before the clips that were moved since get other names
    await finishMoves()
    const files = new Map((await clipFiles.read()).map(({ path, stats }) => [clipName(folders, path), printOf(stats)]))
    const waiting = new Set((await followFiles(files)).flat())
    await noteFiles(files, (name) => waiting.has(name))
    if (!hasTakenOver) await takeOverMarks() // of clips that had no entry yet
    hasTakenOver = true
    return [...waiting].filter(isUnderWay).map(idOf)
  }
}
