import { existsSync } from 'node:fs'
import { open, readdir, rm, rmdir, stat } from 'node:fs/promises'
import { extname, join, relative } from 'node:path'
import { freePath } from '../../files/capture-names.ts'
import { fingerprint, isSamePrint } from '../../files/file-print.ts'
import { clipName, type MediaFolders } from '../../files/media-folders.ts'
import { moveFile, moveFilm } from '../../files/move-file.ts'
import { flushFile } from '../../files/replace-file.ts'
import { ASIDE_ENDING, isVideoFile, isWorkFile } from '../../files/video-names.ts'
import { filmBytes } from '../../media/clips/film-bytes.ts'
import { findMp4Box } from '../../media/clips/mp4-boxes.ts'
import type { LibraryChoices, LibraryCore } from '../library-core.ts'
import { findVideos } from '../sources/video-files.ts'
import { isJournal, isUnfinishedJournal } from './guarded-swap.ts'
import { reserveIn } from './journal-reserve.ts'

const HOUR_MS = 3_600_000
const KEPT_MS = 30 * 24 * HOUR_MS
const MAX_DEPTH = 4

type Folders = Pick<MediaFolders, 'clips' | 'staging' | 'formerStaging' | 'originals'>

async function eachFile(folder: string, visit: (path: string, name: string) => Promise<void>, depth = MAX_DEPTH) {
  if (depth === 0) return
  for (const entry of await readdir(folder, { withFileTypes: true }).catch(() => [])) {
    const path = join(folder, entry.name)
    if (entry.isDirectory() && !entry.name.startsWith('.')) await eachFile(path, visit, depth - 1)
    else if (entry.isFile())
      await visit(path, entry.name).catch((error: unknown) => console.warn(`[media] ${path} is left as it is`, error))
  }
}

/**
 * Cleans up after interrupted edits: a clip that was renamed for its new version gets its name back if that never came,
 * and work files are deleted.
 */
export const sweepClipsFolder = ({ clips }: Folders) =>
  eachFile(clips, async (path, name) => {
    const clip = path.slice(0, -ASIDE_ENDING.length)
    if (name.toLowerCase().endsWith(ASIDE_ENDING) && !existsSync(clip)) await moveFile(path, clip)
    else if (isWorkFile(name)) await rm(path)
  })

/** Recordings that were cut off while they were written have no header. Throws while the file cannot be read. */
async function isWhole(path: string) {
  const file = await open(path)
  try {
    const film = await filmBytes(file)
    const hasHeader = ['.mp4', '.mov'].includes(extname(path).toLowerCase())
    return film.size > 0 && (!hasHeader || (await findMp4Box(film, 0, film.size, 'moov')) !== undefined)
  } finally {
    await file.close()
  }
}

/**
 * Brings captures into the library that the last run couldn't move; those that still can't be moved wait for the next
 * start. Files written since `startedAt` belong to this run.
 */
export async function sweepStagingFolders({ clips, staging, formerStaging }: Folders, startedAt: number) {
  async function sweep(path: string, name: string) {
    const { mtimeMs, size } = await stat(path)
    if (isJournal(name) || mtimeMs >= startedAt || path === reserveIn(staging)) return
    if (isWorkFile(name) || isUnfinishedJournal(name)) return rm(path)
    // On its way to another drive, the last run ended between the copy and the deletion.
    const copy = join(clips, name)
    if (isVideoFile(name) && fingerprint(copy)?.size === size && (await isWhole(copy))) return rm(path)
    // Another program may hold the file for long, and the list must not wait for that.
    if (isVideoFile(name) && (await isWhole(path))) return moveFilm(path, freePath(clips, name), { isPatient: false })
    if (startedAt - mtimeMs > HOUR_MS) await rm(path)
  }
  await eachFile(staging, sweep, 1)
  await eachFile(formerStaging, sweep, 1)
  await rmdir(formerStaging).catch(() => {}) // it may have something left, or never have been there
}

/**
 * Brings captures of this run into the library whose drive was away when they were made. One that is still being taken
 * in has no entry with its file yet. Answers whether any came.
 */
export async function bringWaitingCaptures(
  { clips, staging, formerStaging }: Folders,
  { index }: Pick<LibraryCore, 'index'>,
): Promise<boolean> {
  let hasBrought = false
  async function bring(path: string, name: string) {
    const clip = join(clips, name)
    const isDescribed = isVideoFile(name) && isSamePrint(index.read(path)?.file, fingerprint(path))
    if (!isDescribed || existsSync(clip)) return
    await moveFilm(path, clip, { isPatient: false })
    hasBrought = true
    await flushFile(clip)
  }
  await eachFile(staging, bring, 1)
  await eachFile(formerStaging, bring, 1)
  return hasBrought
}

/** A recording as the recorder names it, with the time at which it was cut. */
const RECORDING = /^kestova-clip-(\d{10,})(?:-\d+)?\.[^.]+$/

/** Names clips after their game that the last run couldn't describe, because it crashed right after the clip key. */
export async function nameUndescribedClips(
  { accountKey, folders: { clips }, index }: Pick<LibraryCore, 'accountKey' | 'folders' | 'index'>,
  { name: game, sinceMs }: NonNullable<LibraryChoices['recordedGame']>,
) {
  const entryOf = index.reader()
  for (const name of await readdir(clips).catch(() => [])) {
    const cutAtMs = Number(RECORDING.exec(name)?.[1] ?? 0)
    if (cutAtMs < sinceMs || !isVideoFile(name)) continue
    const clip = join(clips, name)
    const known = entryOf(clip)
    if (!known?.game && !known?.capturedAt) await index.patch(clip, { owner: known?.owner ?? accountKey(), game })
  }
}

/**
 * Deletes the originals, manifests and camera recordings of clips that have been missing for long. Not at once, because
 * the player may be moving the clips to another folder or drive. Their entries in the index stay, as achievements count
 * them.
 */
export async function sweepMissingClips(
  { clips, originals }: Folders,
  { cameraTracks, index, manifests, now }: Pick<LibraryCore, 'cameraTracks' | 'index' | 'manifests' | 'now'>,
) {
  const missingSince = new Date(now()).toISOString()
  for (const { path } of await findVideos(originals)) {
    const clip = join(clips, relative(originals, path))
    if (!existsSync(clip) && !index.read(clip)?.missingSince) await index.patch(clip, { missingSince })
  }
  for (const [name, entry] of Object.entries(index.entries())) {
    const clip = join(clips, name)
    const isLongGone = entry.missingSince && now() - Date.parse(entry.missingSince) > KEPT_MS
    if (!isLongGone || existsSync(clip)) continue
    const original = join(originals, clipName({ clips }, clip))
    await rm(original, { force: true }).catch(() => {}) // another program may have it open
    await Promise.all([cameraTracks.remove(clip), manifests.remove(clip)])
  }
}
