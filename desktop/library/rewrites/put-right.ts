import { oneAtATime } from '../../../shared/turns.ts'
import { makeFolder } from '../../files/folders.ts'
import type { LibraryCore } from '../library-core.ts'
import type { createFollowClips } from '../list/follow-clips.ts'
import type { ClipRewrites } from './clip-rewrites.ts'
import {
  bringWaitingCaptures,
  nameUndescribedClips,
  sweepClipsFolder,
  sweepMissingClips,
  sweepStagingFolders,
} from './start-sweeps.ts'

interface PutRightParts {
  rewrites: Pick<ClipRewrites, 'recover'>
  followClips: ReturnType<typeof createFollowClips>
  /** Notes from now on what changes in the folders. */
  watch: () => Promise<unknown>
  /** Lists the clips again. */
  refresh: () => Promise<unknown>
}

/**
 * Runs before each listing. Finishes or undoes edits that were interrupted, and lets the index follow clips that were
 * moved.
 */
export function createPutRight(core: LibraryCore, { rewrites, followClips, watch, refresh }: PutRightParts) {
  const { deleted, folders, locks } = core
  const openedAt = core.now()
  const { recordedGame } = core.settings.read() // now, because the next game may be recorded before the first listing
  let isSwept = false
  const bringWaiting = oneAtATime(async () => {
    if (await bringWaitingCaptures(folders, core)) await refresh()
  })

  return async () => {
    await deleted.forget()
    try {
      await makeFolder(folders.clips)
    } catch (error) {
      console.warn('[media] the clips folder could not be made', error) // its drive may come later
      await followClips()
      return
    }
    if (!isSwept) await watch() // or files that appear during the first scan would be missed
    // Leftovers are deleted only the first time: later, files of running edits look just like them.
    const sweeps = (await rewrites.recover()) && !isSwept
    isSwept = true
    if (sweeps) {
      await sweepClipsFolder(folders)
      await sweepStagingFolders(folders, openedAt)
      if (recordedGame) await nameUndescribedClips(core, recordedGame)
    }
    void bringWaiting() // most come from another drive, and the list must not wait for so many bytes
    const edited = (await followClips()).filter(locks.isHeld)
    for (const id of edited) void locks.ended(id).then(refresh)
    if (sweeps) await sweepMissingClips(folders, core)
  }
}
