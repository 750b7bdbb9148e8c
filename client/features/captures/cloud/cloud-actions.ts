/*
 * Carries out what a player does with an item's copy in the cloud: saving, removing, downloading
 * and pinning it. Each of these starts from the link that `cloud` knows for the item, talks to the
 * host or the cloud service, and reports the result by toast or dialog. `save` and `removeCopy`
 * also update the shared cloud state, so the lists follow without help from the caller. Items at
 * work are tracked by item id, so cards can show that they are busy.
 */
import { useI18n } from 'vue-i18n'
import type { LibraryClip } from '../../../../shared/records/library.ts'
import { getBridge } from '../../../core/build.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import { storageTexts, type StorageUse } from '../../../domain/captures/formats.ts'
import { isVod, type LibraryItem } from '../../../domain/captures/items.ts'
import { isStorageFull } from '../../../domain/cloud/index.ts'
import type { Questions } from '../dialogs/questions.ts'
import type { LocalCaptures } from '../disk/local-captures.ts'
import type { FileEdits } from '../editing/file-edits.ts'
import { useIdSet } from '../editing/id-set.ts'
import type { Viewer } from '../editing/viewer.ts'
import type { CloudCopies } from './cloud-copies.ts'
import { useUploads } from './uploads.ts'

const STATUS_TOO_LARGE = 413
export const STATUS_NO_ROOM = 507

interface CloudActionsOptions {
  local: LocalCaptures
  cloud: CloudCopies
  viewer: Viewer
  questions: Questions
  edits: FileEdits
  /** The item is being uploaded for a post. */
  isPosting: (id: string) => boolean
  onSaved: (item: LibraryItem) => void
}

/** Moves an item to the player's cloud library, out of it, or back to this PC. */
export function useCloudActions(options: CloudActionsOptions) {
  const { local, cloud, viewer, questions, edits, isPosting, onSaved } = options
  const { t, locale } = useI18n()
  const toast = useKestovaToast()
  const { isSaving, send, upload, importItem } = useUploads({ local, cloud, onSaved })
  const removing = useIdSet()
  const downloading = useIdSet()

  // An empty list of choices makes this a notice: there is nothing to confirm, just the text to
  // dismiss.
  function tellNoRoom(use: StorageUse) {
    questions.ask(() => ({
      title: t('pages.captures.storageLimit.fullTitle'),
      texts: [
        t('pages.captures.storageLimit.bytesBody', storageTexts(use, locale.value)),
        t('pages.captures.storageLimit.fullHint'),
      ],
      cancel: t('pages.captures.storageLimit.dismiss'),
      choices: [],
    }))
  }

  // A 507 alone doesn't open the storage dialog. With 100 of 100 bytes used after the refresh it
  // does; if the allowance is unknown or not full, the general error is shown, as for a missing
  // status.
  async function explainRefusal(status: number | undefined) {
    if (status === STATUS_TOO_LARGE) return toast.showError(t('pages.captures.cloudTooLarge'))
    if (status === STATUS_NO_ROOM) await cloud.refreshAllowance()
    const use = cloud.allowance.value
    if (status === STATUS_NO_ROOM && use && isStorageFull(use)) tellNoRoom(use)
    else toast.showError(t('pages.captures.cloudFailed'))
  }

  // Answers with the id of the copy, whether it was there before or is new. Undefined means that
  // there is none to use: a VOD, an item being edited or uploaded, a refusal, or a change of
  // account.
  async function save(item: LibraryItem): Promise<string | undefined> {
    const known = cloud.linkOf(item)
    if (known || isVod(item) || edits.isBusy(item.id) || isSaving(item.id)) return known
    if (isPosting(item.id)) {
      toast.showInfo(t('pages.captures.postBusy'))
      return undefined
    }
    // The upload may outlast the session. If another account is signed in by then, the answer
    // isn't reported or loaded into that account's library.
    const userId = cloud.userId.value
    const answer = await upload(item)
    if (userId !== cloud.userId.value) return undefined
    // An answer that is ok but names no copy counts as a refusal, because nothing could be linked
    // to it.
    if (!answer?.ok || !answer.cloudClipId) {
      await explainRefusal(answer?.status)
      return undefined
    }
    toast.showSuccess(t(`pages.captures.${answer.alreadyInLibrary ? 'cloudAlready' : 'cloudSaved'}`))
    await Promise.all([cloud.load(), cloud.refreshAllowance()])
    return answer.cloudClipId
  }

  // Neither asks nor reports; `remove` adds both. The service comes first, so a failed removal
  // leaves the list and the link as they were.
  async function removeCopy(item: LibraryItem, cloudClipId: string): Promise<boolean> {
    const isRemoved = await cloud.api.remove(cloudClipId)
    if (isRemoved) {
      // Dropping the id also hides the copy from other items that share it, and from a load that
      // is still under way. Forgetting concerns this item's link and the host.
      cloud.drop(cloudClipId)
      cloud.forgetCopy(item)
    }
    return isRemoved
  }

  return {
    isSaving,
    isRemoving: removing.has,
    isDownloading: downloading.has,
    send,
    importItem,
    save,
    removeCopy,
    tellNoRoom,

    remove(item: LibraryItem) {
      const cloudClipId = cloud.linkOf(item)
      if (!cloudClipId) return
      const close = questions.ask(() => ({
        title: t('pages.captures.confirmCloudRemove.title'),
        texts: [t('pages.captures.confirmCloudRemove.body')],
        cancel: t('pages.captures.confirmCloudRemove.cancel'),
        itemId: item.id,
        choices: [
          {
            label: t('pages.captures.confirmCloudRemove.confirm'),
            kind: 'danger',
            async run() {
              close()
              const isRemoved = await removing.during(item.id, () => removeCopy(item, cloudClipId))
              // Only a plain false is reported as a failure. An undefined result ends below
              // without a message.
              if (isRemoved === false) toast.showError(t('pages.captures.cloudRemoveFailed'))
              if (!isRemoved) return
              toast.showSuccess(t('pages.captures.cloudRemoved'))
              // The record has already left the list, so the allowance is all that must be read
              // again.
              await cloud.refreshAllowance()
            },
          },
        ],
      }))
    },

    async download(clip: LibraryClip) {
      const cloudClipId = cloud.linkOf(clip)
      if (!cloudClipId) return
      await downloading.during(clip.id, async () => {
        // No bridge gives undefined and a failed call gives an empty list. Both end in the same
        // error below.
        const answers = await getBridge()
          ?.media.downloadCloudClips([cloudClipId])
          .catch(() => [])
        if (!answers?.some(({ ok }) => ok)) return toast.showError(t('pages.captures.bulk.downloadFailed'))
        toast.showSuccess(t('pages.captures.bulk.downloaded', { count: 1 }, 1))
        if (viewer.isOpen(clip)) viewer.close()
        await local.refreshClips()
      })
    },

    async togglePin(item: LibraryItem) {
      const record = cloud.recordOf(item)
      // A second press while this record's pin is changing is ignored, since it would send the
      // same change again.
      if (record && cloud.pinningId.value === record.cloudClipId) return
      if (!record || !(await cloud.setPinned(record))) toast.showError(t('pages.captures.cloudPinFailed'))
    },
  }
}
export type CloudActions = ReturnType<typeof useCloudActions>
