/*
 * Renames library items, sets their game, takes clips off the list, and has the desktop host burn
 * in the camera or copy a received clip. Changes on disk go through `local`, which updates its own
 * lists, while an item without a file is renamed through `cloud`. Renaming, setting a game and
 * removing do nothing while a file edit holds the lock. Burning and copying are guarded per clip
 * instead, by two id sets.
 */
import { ref, shallowRef } from 'vue'
import { useI18n } from 'vue-i18n'
import type { LibraryClip } from '../../../../shared/records/library.ts'
import { getBridge } from '../../../core/build.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import { isClip, type LibraryItem } from '../../../domain/captures/items.ts'
import type { CloudCopies } from '../cloud/cloud-copies.ts'
import type { LocalCaptures } from '../disk/local-captures.ts'
import { NOT_STORED, useEditFailure } from './edit-failure.ts'
import type { FileEdits } from './file-edits.ts'
import { useIdSet } from './id-set.ts'
import type { Viewer } from './viewer.ts'

interface ItemActionsOptions {
  local: LocalCaptures
  cloud: CloudCopies
  viewer: Viewer
  edits: FileEdits
}

/** Changes an item's name, game and place in the list. Nothing here changes the picture or sound. */
export function useItemActions({ local, cloud, viewer, edits }: ItemActionsOptions) {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const failureText = useEditFailure()
  const renamed = shallowRef<LibraryItem>()
  const isRenameOpen = ref(false)
  const isRenaming = ref(false)
  const copying = useIdSet()
  const burning = useIdSet()

  // Returns whether the title was stored. With a file, the host is asked, and both a rejected call
  // and an undefined answer count as not stored. Without one, the title goes to the linked cloud
  // clip, and an item with no link gives false without a request.
  async function setTitle(item: LibraryItem, title: string): Promise<boolean> {
    if (item.filePath) {
      const change = isClip(item) ? local.setClipTitle(item.id, title) : local.setSnipTitle(item.id, title)
      return (await change.catch(() => undefined)) !== undefined
    }
    const cloudClipId = cloud.linkOf(item)
    const record = cloudClipId ? await cloud.api.setTitle(cloudClipId, title.trim()) : null
    if (record) cloud.replace(record)
    return record !== null
  }

  async function rename(item: LibraryItem, title: string): Promise<boolean> {
    if (edits.isLocked.value) return false
    isRenaming.value = true
    const isDone = await setTitle(item, title)
    isRenaming.value = false
    if (isDone) toast.showSuccess(t('pages.captures.rename.success'))
    else toast.showError(t(`pages.captures.rename.${item.filePath ? 'notStored' : 'failed'}`))
    return isDone
  }

  return {
    renamed,
    isRenameOpen,
    isRenaming,
    openRename(item: LibraryItem) {
      if (edits.isLocked.value) return
      renamed.value = item
      isRenameOpen.value = true
    },
    // The dialog stays open when the title was not stored, so that the player can try again.
    async saveRename(title: string) {
      if (renamed.value && (await rename(renamed.value, title))) isRenameOpen.value = false
    },
    rename,

    async setGame(item: LibraryItem, game: string) {
      if (edits.isLocked.value) return
      const change = await (isClip(item) ? local.setClipGame(item.id, game) : local.setSnipGame(item.id, game)).catch(
        () => undefined,
      )
      if (!change) return toast.showError(t('pages.captures.changeGame.failed'))
      const text = change.remembered ? 'remembered' : 'success'
      // Shows the game from the returned record, which need not equal the `game` passed in.
      toast.showSuccess(t(`pages.captures.changeGame.${text}`, { game: change.item.game }))
    },

    /** Removes another program's clip from the list. */
    async remove(clip: LibraryClip) {
      if (edits.isLocked.value) return
      // `hideClip` turns a rejected call into false and, on success, takes the clip off the list
      // itself, so no refresh follows.
      if (!(await local.hideClip(clip.id))) {
        toast.showError(failureText('pages.captures.removeFailed', NOT_STORED))
        return
      }
      if (viewer.isOpen(clip)) viewer.close()
      toast.showInfo(t('pages.captures.removed'))
    },

    isBurning: burning.has,
    /** Draws the recorded camera into the clip, at the place from the settings. */
    burnFacecam: (clip: LibraryClip) =>
      burning.during(clip.id, async () => {
        // A second call for the same clip during the first skips this whole body, toasts included,
        // while other clips can run side by side. Without a bridge, the answer is undefined and
        // counts as a failure.
        toast.showInfo(t('pages.captures.facecamBurn.started'))
        const answer = await getBridge()
          ?.facecam.burn({ clipId: clip.id })
          .catch(() => undefined)
        if (!answer?.ok) return toast.showError(t('pages.captures.facecamBurn.failed'))
        toast.showSuccess(t('pages.captures.facecamBurn.done'))
        await local.refreshClips()
      }),

    isCopying: copying.has,
    /** Makes the player's own copy of a clip from a friend. */
    makeCopy: (clip: LibraryClip) =>
      copying.during(clip.id, async () => {
        const answer = await getBridge()
          ?.media.copyReceivedClip(clip.id)
          .catch(() => undefined)
        if (!answer?.ok) return toast.showError(t('pages.captures.copyFailed'))
        toast.showSuccess(t('pages.captures.copyMade'))
        await local.refreshClips()
        // Comes after the refresh, so that the list can already hold the copy. If the player has
        // moved on meanwhile, the viewer stays where it is.
        if (viewer.isOpen(clip)) viewer.openById(answer.clipId)
      }),
  }
}
