/*
 * Saves, downloads, styles and deletes the selected captures, and computes which of these the
 * selection allows. Saving, cloud removals and file deletions go through one loop that holds the
 * shared busy flag, counts the results and ends the selection; a download sends all ids in a
 * single request and handles the flag itself. The ask functions only open a question, whose
 * choices then start the work. Saving and cloud removals compare the player before and after, and
 * report nothing if another one is signed in by then.
 */
import { computed, onScopeDispose, ref } from 'vue'
import { useI18n } from 'vue-i18n'
import { createQueue } from '../../../../shared/turns.ts'
import { getBridge } from '../../../core/build.ts'
import { useGuestGate } from '../../../core/session/guest-gate.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import { isClip, isOwnCapture, isVod, type LibraryItem } from '../../../domain/captures/items.ts'
import type { CloudActions } from '../cloud/cloud-actions.ts'
import type { CloudCopies } from '../cloud/cloud-copies.ts'
import type { Questions } from '../dialogs/questions.ts'
import { deleteCapture, useCopyCheck } from '../disk/deletion.ts'
import type { LocalCaptures } from '../disk/local-captures.ts'
import type { Styling } from '../editing/styling.ts'
import type { Selection } from './selection.ts'

interface BulkActionsOptions {
  local: LocalCaptures
  cloud: CloudCopies
  questions: Questions
  cloudActions: CloudActions
  selection: Selection
  styling: Styling
}

/** Items that weren't reached count as neither. */
interface Tally {
  done: number
  failed: number
}

interface Pace {
  /**
   * The number of workers that take items from the same list. Without it, items are handled one
   * after another.
   */
  atOnce?: number
  /** No further item is started once this returns false. */
  isWanted?: () => boolean
}
interface Deletion extends Pace {
  /** What must be done before a file may be deleted. */
  prepare?: (item: LibraryItem) => Promise<boolean>
}

/** Deletes several files at once, so that the host has to write its index less often. */
const DELETIONS_AT_ONCE = 16

const isHere = (item: LibraryItem) => item.filePath !== ''
const isImported = (item: LibraryItem) => isClip(item) && isHere(item) && !isOwnCapture(item)

/** The actions that are possible for all selected items. */
function capabilitiesOf(
  items: readonly LibraryItem[],
  isInCloud: (item: LibraryItem) => boolean,
  isStyling: (id: string) => boolean,
) {
  // `every` is true for an empty list, so without this an empty selection would count as
  // deletable.
  const hasSome = items.length > 0
  const removeFromCloud = hasSome && items.every((item) => isClip(item) && isInCloud(item))
  // Saving needs just one suitable item, while removing, deleting and styling need all of them to
  // be suitable. With two clips on disk, one of them in the cloud, saveToCloud is true and
  // removeFromCloud is false.
  return {
    removeFromCloud,
    download: removeFromCloud && !items.some(isHere),
    saveToCloud: items.some((item) => isClip(item) && isHere(item) && !isInCloud(item) && !isVod(item)),
    deleteHere: hasSome && items.every((item) => isHere(item) && !isImported(item)),
    hasImported: items.some(isImported),
    losesLastCopy: items.some((item) => isHere(item) && !isInCloud(item)),
    style: hasSome && items.every((item) => isOwnCapture(item) && isHere(item) && !isVod(item) && !isStyling(item.id)),
  }
}

/** Saves, downloads and deletes the selected items. */
export function useBulkActions({ local, cloud, questions, cloudActions, selection, styling }: BulkActionsOptions) {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const gate = useGuestGate()
  const check = useCopyCheck(cloud)
  const isBusy = ref(false)
  // Only saving looks at this. Removals and deletions go on after the page is left.
  let isGone = false
  onScopeDispose(() => (isGone = true))

  const isInCloud = (item: LibraryItem) => cloud.linkOf(item) !== undefined
  const can = computed(() => capabilitiesOf(selection.items.value, isInCloud, styling.isStyling))
  const inCloud = computed(() => selection.items.value.filter(isInCloud))
  const text = (name: string) => t(`pages.captures.bulk.${name}`)

  /** Returns a function that checks whether the same player is still signed in. */
  function watchPlayer() {
    // The id is taken at the call, so call this before the work that it guards. An earlier change
    // of player isn't noticed.
    const userId = cloud.userId.value
    return () => userId === cloud.userId.value
  }

  // Each worker takes the next item as soon as its last one is done. With 40 items and 16 workers,
  // 16 start at once and the other 24 follow one by one as workers become free.
  async function forEach(
    items: readonly LibraryItem[],
    step: (item: LibraryItem) => Promise<boolean>,
    { atOnce = 1, isWanted = () => true }: Pace = {},
  ): Promise<Tally> {
    // A second run is refused with an empty tally, so its caller shows no message, and the
    // selection stays.
    if (isBusy.value) return { done: 0, failed: 0 }
    isBusy.value = true
    // A copy, because the workers empty it. An item is removed before its step is awaited, so no
    // two workers get the same one.
    const waiting = [...items]
    const tally = { done: 0, failed: 0 }
    async function work() {
      // isWanted only stops further items; a step that has begun is finished. A step that rejects
      // counts as failed, so one bad item neither stops the others nor leaves isBusy set.
      for (let item = waiting.shift(); item && isWanted(); item = waiting.shift())
        tally[(await step(item).catch(() => false)) ? 'done' : 'failed'] += 1
    }
    await Promise.all(Array.from({ length: atOnce }, work))
    isBusy.value = false
    selection.exit()
    return tally
  }

  async function save() {
    if (!gate.requireAccount('cloud')) return
    // Fixed before the first wait, so that later changes of the selection don't alter what is
    // sent.
    const items = selection.items.value.filter((item) => isHere(item) && !isInCloud(item) && !isVod(item))
    await cloud.refreshAllowance()
    const use = cloud.allowance.value
    const neededBytes = items.reduce((sum, { fileSize }) => sum + fileSize, 0)
    // The selection is sent only if all of it fits. With a limit of 100, 80 used and 30 needed,
    // 110 is too much and nothing is sent; filling the limit exactly is allowed. An unknown
    // allowance or a limit of 0 skips the check.
    if (use && use.limitBytes > 0 && use.usedBytes + neededBytes > use.limitBytes) return cloudActions.tellNoRoom(use)
    const isSamePlayer = watchPlayer()
    // An answer that is ok but has no cloudClipId counts as failed.
    async function send(item: LibraryItem) {
      const answer = await cloudActions.send(item)
      return answer?.ok === true && answer.cloudClipId !== undefined
    }
    const { done, failed } = await forEach(items, send, { isWanted: () => !isGone && isSamePlayer() })
    if (!isSamePlayer()) return
    if (failed > 0) toast.showError(t('pages.captures.cloudFailed'))
    if (done === 0) return
    toast.showSuccess(t('pages.captures.bulk.saved', { count: done }, done))
    await Promise.all([cloud.refreshAllowance(), cloud.load()])
  }

  async function download() {
    // Items without a link are dropped here. The ids must be read before the selection is ended
    // below.
    const ids = selection.items.value.flatMap((item) => cloud.linkOf(item) ?? [])
    if (!gate.requireAccount('cloud') || ids.length === 0 || isBusy.value) return
    isBusy.value = true
    const answers = await getBridge()
      ?.media.downloadCloudClips(ids)
      .catch(() => undefined)
    isBusy.value = false
    selection.exit()
    // Without a bridge, or if the request fails, this is 0 and only the error is shown. If 3 of 5
    // succeed, both messages appear.
    const done = answers?.filter(({ ok }) => ok).length ?? 0
    if (done < ids.length) toast.showError(text('downloadFailed'))
    if (done === 0) return
    toast.showSuccess(t('pages.captures.bulk.downloaded', { count: done }, done))
    await local.refreshClips()
  }

  // The link is read when the item's turn comes, so it must still exist then.
  const removeCopy = (item: LibraryItem) => cloudActions.removeCopy(item, cloud.linkOf(item) ?? '')

  async function removeFromCloud(items: readonly LibraryItem[]) {
    const isSamePlayer = watchPlayer()
    const { done, failed } = await forEach(items, removeCopy, { isWanted: isSamePlayer })
    if (!isSamePlayer()) return
    if (failed > 0) toast.showError(t('pages.captures.cloudRemoveFailed'))
    if (done === 0) return
    toast.showSuccess(t('pages.captures.cloudRemoved'))
    await cloud.refreshAllowance()
  }

  /** Continues when the player leaves the page. */
  async function deleteFiles(
    items: readonly LibraryItem[],
    { prepare = async () => true, ...pace }: Deletion = {},
  ): Promise<Tally> {
    // Only items whose file is really gone are collected, because the others must keep their link.
    const deleted: LibraryItem[] = []
    async function deleteOne(item: LibraryItem) {
      // The order matters: the file is deleted only after prepare has returned true, and prepare
      // isn't called for an item without a file.
      const isDeleted = isHere(item) && (await prepare(item)) && (await deleteCapture(local, item))
      if (isDeleted) deleted.push(item)
      return isDeleted
    }
    // The pace of the caller comes last, so it can override the default of 16.
    const tally = await local.whileDeleting(() => forEach(items, deleteOne, { atOnce: DELETIONS_AT_ONCE, ...pace }))
    for (const { id } of deleted) cloud.unlink(id)
    return tally
  }

  function reportDeleted({ done, failed }: Tally) {
    if (done > 0) toast.showSuccess(t('pages.captures.deleted'))
    if (failed > 0) toast.showError(text('deleteFailed'))
  }

  const deleteFromDisk = async (items: readonly LibraryItem[]) => reportDeleted(await deleteFiles(items))

  async function deleteEverywhere(items: readonly LibraryItem[]) {
    const isSamePlayer = watchPlayer()
    // The cloud removals of all workers pass through this one queue, while the file deletions run
    // side by side.
    const askService = createQueue()
    let kept = 0
    async function removeFirst(item: LibraryItem) {
      // Such an item keeps its file. It isn't counted in kept, so it is reported as a failed
      // deletion.
      if (!isInCloud(item)) return false
      // The player is checked again here, because the item may have waited in the queue.
      const isRemoved = await askService(async () => isSamePlayer() && removeCopy(item))
      if (!isRemoved) kept += 1
      return isRemoved
    }
    const { done, failed } = await deleteFiles(items, { prepare: removeFirst, isWanted: isSamePlayer })
    if (!isSamePlayer()) return
    if (kept > 0) toast.showError(t('pages.captures.cloudRemoveFailed'))
    // An item whose cloud copy stayed is also in failed, so it is subtracted to avoid a second
    // message. With 3 failed and 2 of them kept, 1 is left as a failed deletion.
    reportDeleted({ done, failed: failed - kept })
    await cloud.refreshAllowance()
  }

  function askToRemove() {
    const items = inCloud.value
    // These items have no file on disk, so removing the cloud copy leaves nothing here. The
    // question then gets an extra text.
    const cloudOnly = items.filter((item) => !isHere(item)).length
    const close = questions.ask(() => ({
      title: text('confirmCloudTitle'),
      texts: [
        text('confirmCloudBody'),
        ...(cloudOnly > 0 ? [t('pages.captures.bulk.cloudOnly', { count: cloudOnly }, cloudOnly)] : []),
      ],
      cancel: t('pages.captures.confirmCloudRemove.cancel'),
      choices: [
        {
          label: t('pages.captures.bulk.removeCount', { count: items.length }, items.length),
          kind: 'danger',
          run() {
            close()
            void removeFromCloud(items)
          },
        },
      ],
    }))
  }

  // The first match wins: a running check hides the other texts, and the warning about a last copy
  // appears only if the cloud copies can't be removed as well.
  function deletionText(): string {
    if (check.state.value === 'checking') return 'checking'
    if (!can.value.deleteHere) return 'confirmCloudBody'
    if (can.value.removeFromCloud) return 'confirmDeleteChoiceBody'
    return can.value.losesLastCopy ? 'confirmDeleteLastCopy' : 'confirmDeleteBody'
  }

  function askToDelete() {
    const items = selection.items.value
    const choice = (label: string, act: (items: readonly LibraryItem[]) => unknown) => ({
      label,
      kind: 'danger' as const,
      disabled: check.state.value === 'checking',
      run() {
        close()
        act(items)
      },
    })
    // A function, so that the texts and choices are built from the present state of the check and
    // of the selection. The choices act on the items that were selected when the question was
    // opened.
    const close = questions.ask(() => {
      const { deleteHere, removeFromCloud: removable } = can.value
      const isUnsure = check.state.value === 'unchecked' && deleteHere
      const everywhere = t('pages.captures.confirmDelete.everywhere')
      return {
        title: text(deleteHere ? 'confirmDeleteTitle' : 'confirmCloudTitle'),
        texts: [text(deletionText()), ...(isUnsure ? [text('unchecked')] : [])],
        cancel: t('pages.captures.trim.cancel'),
        choices: [
          ...(deleteHere ? [choice(text('deleteLocal'), deleteFromDisk)] : []),
          ...(removable ? [choice(text('removeFromCloud'), removeFromCloud)] : []),
          ...(deleteHere && removable ? [choice(everywhere, deleteEverywhere)] : []),
        ],
      }
    }, check.stop)
    // The check matters only if files can be deleted. It isn't awaited, and its choices stay
    // disabled while it runs.
    if (can.value.deleteHere) void check.run(items)
  }

  return {
    isBusy,
    can,
    inCloud,
    save,
    download,
    askToRemove,
    askToDelete,
    askToStyle: () => styling.chooseFor(selection.items.value.filter(isClip)),
    // The selection ends only if styling has accepted the choice, so that the player can otherwise
    // try again.
    style(chosen: Parameters<Styling['styleMany']>[0]) {
      if (styling.styleMany(chosen)) selection.exit()
    },
  }
}
