/*
 * Copies clips into the player's own library, either from another program's clip before captions
 * are drawn, or from a received clip that is to stand alone. Both ways fill a work file first and
 * then hand it to `newClips.add` with its index entry and a callback that writes the manifest for
 * the final path. Muting comes last, because it needs the id of a listed clip. Failures along the
 * way are answered as refusals.
 */
import { existsSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { extname, join } from 'node:path'
import type { ClipCopy, ClipEdit, LibraryClip } from '../../../shared/records/library.ts'
import { copyBytes } from '../../files/move-file.ts'
import { cutClip } from '../../media/clips/clip-jobs.ts'
import { readDuration } from '../../media/clips/video-duration.ts'
import { isOwn, type LibraryCore } from '../library-core.ts'
import { refused } from '../rewrites/clip-rewrites.ts'
import type { KeptOriginals } from '../rewrites/kept-originals.ts'
import type { AudioEdits } from './audio-edits.ts'
import { withOwnCamera } from './camera-copies.ts'
import type { NewClip, NewClips } from './new-clips.ts'

/** Copies that become clips of the player's own library. */
export interface ClipCopies {
  /** Captions are drawn into own clips alone; a clip of another program is copied first, once. */
  adoptClipForCaptions(id: string): Promise<ClipCopy>
  /** Makes an independent clip of one that another player sent. */
  copyReceivedClip(id: string): Promise<ClipEdit>
}

export function createClipCopies(
  core: Pick<
    LibraryCore,
    | 'access'
    | 'cameraTracks'
    | 'clips'
    | 'durationOf'
    | 'ffmpegPath'
    | 'folders'
    | 'index'
    | 'locks'
    | 'manifests'
    | 'turns'
  >,
  originals: KeptOriginals,
  newClips: NewClips,
  setClipMuted: AudioEdits['setClipMuted'],
): ClipCopies {
  const { access, cameraTracks, clips, folders, index, locks, manifests, turns } = core

  // Finds the copy by the source path that was noted in its index entry. Hidden copies and those
  // whose file is gone don't count, so the clip is then copied anew.
  function earlierCopyOf({ filePath }: LibraryClip) {
    return clips.all.find(
      (clip) =>
        isOwn(clip) && !clip.hidden && index.read(clip.filePath)?.adoptedFrom === filePath && existsSync(clip.filePath),
    )
  }

  // Fills a new work file from the source. With the same ending, whatever its case, the bytes are
  // copied: "A.MP4" to ".mp4" needs no ffmpeg. Otherwise, as with ".mkv" to ".mp4", the clip is
  // cut from 0 to its full length. Answers nothing on failure, after discarding the work file if
  // there was one.
  async function writeCopy(source: LibraryClip, ending: string): Promise<NewClip | undefined> {
    let copy: NewClip | undefined
    try {
      copy = await newClips.begin(ending)
      if (extname(source.filePath).toLowerCase() === ending.toLowerCase()) {
        await copyBytes(source.filePath, copy.workFile)
        return copy
      }
      const ffmpeg = core.ffmpegPath()
      if (!ffmpeg) throw new Error('ffmpeg unavailable')
      const endSec = await core.durationOf(source)
      // Written this way round so that NaN is refused too, which `endSec <= 0` would let through.
      if (!(endSec > 0)) throw new Error('could not read the clip length')
      await cutClip(ffmpeg, { input: source.filePath, output: copy.workFile, startSec: 0, endSec })
      return copy
    } catch (error) {
      console.warn('[media] could not copy the clip', error)
      if (copy) await newClips.discard(copy)
      return undefined
    }
  }

  // The length comes from the source's listing, else from the new file, else it is 0.
  async function seedManifest(path: string, { capturedAt, durationSec }: LibraryClip) {
    await manifests.seed(path, { capturedAt, durationSec: durationSec ?? (await readDuration(path)) ?? 0 })
  }

  async function muteLike(source: LibraryClip, copy: LibraryClip) {
    if (source.muted) await setClipMuted(copy.id, true)
  }

  async function adoptClipForCaptions(id: string): Promise<ClipCopy> {
    const source = clips.find(id)
    if (!source) return refused('clip not found')
    // An own clip can be drawn into directly, so its own id is the answer.
    if (isOwn(source)) return { ok: true, clipId: id, copied: false }
    if (!(await access.isAllowed(source.filePath))) return refused('file unavailable')
    const earlier = earlierCopyOf(source)
    if (earlier) return { ok: true, clipId: earlier.id, copied: false }

    const copy = await writeCopy(source, '.mp4')
    if (!copy) return refused('copy failed')
    // `adoptedFrom` is what `earlierCopyOf` looks for, so the next request for the same clip finds
    // this copy.
    const { game, title, capturedAt, filePath: adoptedFrom } = source
    const added = await newClips.add(copy, { game, title, capturedAt, adoptedFrom }, (path) =>
      seedManifest(path, source),
    )
    if (!added) return refused('copy failed')
    // The file was added but isn't in the list, so there is no id to answer with.
    if (!added.clip) return refused('copy not indexed')
    await muteLike(source, added.clip)
    return { ok: true, clipId: added.clip.id, copied: true }
  }

  /** The original goes along, so that the copy can be reverted by itself. */
  async function copyOriginal(source: LibraryClip, copyPath: string) {
    const original = originals.of(source)
    if (!original) return undefined
    const file = originals.pathFor(copyPath)
    try {
      await copyBytes(original.file, file)
    } catch (error) {
      console.warn('[media] could not copy the received clip’s original', error)
      // A partly written original must not stay beside the copy. The copy itself goes on, only
      // without anything to revert to.
      await rm(file, { force: true })
      return undefined
    }
    // The parked manifest gets the copy's own camera file as well. Otherwise a reverted copy would
    // point to the source's recording, which goes when the source is deleted.
    const parked = manifests.readParked(source.filePath)
    await manifests.park(copyPath, parked && (await withOwnCamera(parked, copyPath, cameraTracks)))
    return original.record
  }

  async function copyWithFacts(source: LibraryClip) {
    // A source without an ending becomes ".mp4". The two endings then differ, so `writeCopy` has
    // it cut by ffmpeg instead of copying the bytes.
    const copy = await writeCopy(source, extname(source.filePath) || '.mp4')
    if (!copy) return undefined
    // The copy is still a work file, but its original is stored under the path that the copy will
    // have in the clips folder.
    const original = await copyOriginal(source, join(folders.clips, copy.name))
    const { owner, game, title, markers, muted } = index.read(source.filePath) ?? {}
    const entry = { owner, game, title, capturedAt: source.capturedAt, markers, muted, original }
    // Read here, inside the turn, although it is written later: by then an edit may have changed
    // the source's manifest.
    return { copy, entry, manifest: manifests.read(source.filePath) }
  }

  async function copyReceivedClip(id: string): Promise<ClipEdit> {
    await locks.ended(id) // the copy is to have the result of a running edit
    // Looked up only after the wait, as the clip may have gone in the meantime.
    const source = clips.find(id)
    if (!source) return refused('clip not found')
    if (!isOwn(source) || !(await access.isAllowed(source.filePath))) return refused('file unavailable')
    // While this has the clip's turn, no edit can replace its file, so that the copied file and its facts belong
    // together.
    const copied = await turns.take(source.filePath, () => copyWithFacts(source))
    if (!copied) return refused('copy failed')
    const { copy, entry, manifest } = copied
    const added = await newClips.add(copy, entry, async (path) => {
      // A source without a manifest gets a fresh one, made from its capture time and length.
      if (manifest) await manifests.write(path, await withOwnCamera(manifest, path, cameraTracks))
      else await seedManifest(path, source)
    })
    if (!added) return refused('copy failed')
    if (!added.clip) return refused('copy not indexed')
    if (entry.muted) await setClipMuted(added.clip.id, true)
    return { ok: true, clipId: added.clip.id }
  }

  return { adoptClipForCaptions, copyReceivedClip }
}
