import { existsSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { Patch } from '../../../shared/defined.ts'
import type { LibraryClip } from '../../../shared/records/library.ts'
import { freePath } from '../../files/capture-names.ts'
import { makeFolder } from '../../files/folders.ts'
import { stagingOfEdits } from '../../files/media-folders.ts'
import { moveFilm } from '../../files/move-file.ts'
import { workFileOf } from '../../files/video-names.ts'
import type { LibraryCore } from '../library-core.ts'
import type { ClipEntry } from '../list/clip-index.ts'
import { newClipStem } from '../rewrites/clip-rewrites.ts'
import type { KeptOriginals } from '../rewrites/kept-originals.ts'
import { ownClipId } from '../sources/own-clips.ts'

/** Clips that are made from others: written in the staging folder, described, and only then moved into the library. */
export interface NewClips {
  /** A name for the clip to come, and the file to write. */
  begin(ending?: string): Promise<NewClip>
  /**
   * A path that no clip has. That includes clips that are being added, and missing ones: a new clip would otherwise
   * take over what is stored for them.
   */
  freePath(folder: string, fileName: string): string
  discard(clip: NewClip): Promise<void>
  /**
   * Moves the written file into the library and lists it. `describe` stores what is known of the clip besides its entry.
   * Without an owner in the entry, the clip is that of the player who is signed in. Nothing when the file could not be
   * moved; it is then deleted.
   */
  add(
    clip: NewClip,
    entry: Patch<ClipEntry>,
    describe: (path: string) => Promise<unknown>,
  ): Promise<AddedClip | undefined>
}

export interface NewClip {
  name: string
  /** Without an ending; further work files may start with it. */
  stem: string
  workFile: string
}

export interface AddedClip {
  path: string
  /** Missing when the scan did not find the new file. */
  clip?: LibraryClip
}

export function createNewClips(
  core: Pick<LibraryCore, 'accountKey' | 'clips' | 'folders' | 'index' | 'locks' | 'now' | 'written'>,
  originals: Pick<KeptOriginals, 'pathFor'>,
): NewClips {
  const { clips, folders, index, locks, now, written } = core
  const isTaken = (path: string) =>
    [path, originals.pathFor(path)].some(existsSync) ||
    index.read(path)?.file !== undefined ||
    locks.isHeld(ownClipId(path))
  return {
    async begin(ending = '.mp4') {
      const staging = stagingOfEdits(folders)
      await makeFolder(staging)
      const stem = newClipStem(now())
      return {
        name: stem + ending,
        stem: join(staging, stem),
        workFile: workFileOf(join(staging, stem + ending)),
      }
    },
    freePath: (folder, fileName) => freePath(folder, fileName, isTaken),
    discard: ({ workFile }) => rm(workFile, { force: true }),
    async add({ name, workFile }, entry, describe) {
      const path = join(folders.clips, name)
      if (existsSync(path)) {
        console.warn(`[media] a new clip could not be moved into the library: ${path} is taken`)
        await rm(workFile, { force: true })
        return undefined
      }
      // First, so that a crash leaves no clip of which nothing is known.
      await index.patch(path, { ...entry, owner: entry.owner ?? core.accountKey() })
      try {
        await moveFilm(workFile, path)
      } catch (error) {
        console.warn('[media] a new clip could not be moved into the library', error)
        await Promise.all([rm(workFile, { force: true }), index.remove(path)])
        return undefined
      }
      await describe(path)
      await written()
      const clip = clips.findByPath(path)
      return { path, ...(clip && { clip }) }
    },
  }
}
