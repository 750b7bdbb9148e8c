import { rm, unlink } from 'node:fs/promises'
import { existsSync } from 'node:fs'
import { isClipsDriveThere } from '../../files/media-folders.ts'
import { isLocked, whileLocked } from '../../files/move-file.ts'
import { isOwn, type LibraryCore } from '../library-core.ts'
import type { KeptOriginals } from '../rewrites/kept-originals.ts'
import type { Filmstrips } from './filmstrips.ts'

/** Deletes a clip with all that is kept about it. A running edit is stopped first, or it would bring the clip back. */
export function createDeleteClip(
  core: Pick<
    LibraryCore,
    | 'access'
    | 'cameraTracks'
    | 'changed'
    | 'clips'
    | 'cloud'
    | 'deleted'
    | 'folders'
    | 'index'
    | 'locks'
    | 'manifests'
    | 'written'
  >,
  originals: KeptOriginals,
  filmstrips: Pick<Filmstrips, 'settle' | 'forget'>,
) {
  const { access, cameraTracks, clips, cloud, deleted, folders, index, locks, manifests } = core

  async function deleteFiles(id: string, filePath: string): Promise<boolean> {
    await filmstrips.settle(id)
    if (existsSync(filePath)) {
      if (!(await access.isAllowed(filePath))) return false
      try {
        await whileLocked(() => unlink(filePath)) // `rm` hides that a file is locked
      } catch (error) {
        console.warn(`[media] deleteClip failed to unlink${isLocked(error) ? ' (still locked)' : ''}`, error)
        return false
      }
    } else if (!(await isClipsDriveThere(folders))) return false // when the drive returns, the clip would, too
    await rm(originals.pathFor(filePath), { force: true }).catch((error: unknown) =>
      console.warn('[media] the original of a deleted clip is left for a later start’s sweep', error),
    )
    await Promise.all([cameraTracks.remove(filePath), manifests.remove(filePath)])
    deleted.add(filePath)
    return true
  }

  return async function deleteClip(id: string): Promise<boolean> {
    const clip = clips.find(id)
    if (!clip || !isOwn(clip)) return false
    cloud.cancelTransfer(id)
    await locks.cancel(id)
    if (!index.isCurrent(clip.filePath) && existsSync(folders.clips)) {
      // Lets the index follow clips that have just been moved. Else this might delete what belongs to another clip that
      // now has this name.
      await core.written()
      if (existsSync(clip.filePath)) return false
    }
    if (!(await locks.run(id, () => deleteFiles(id, clip.filePath)))) return false
    filmstrips.forget(id)
    clips.remove(id)
    core.changed()
    return true
  }
}
