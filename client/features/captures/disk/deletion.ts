import { ref } from 'vue'
import { useI18n } from 'vue-i18n'
import { getBridge } from '../../../core/build.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import { isClip, type LibraryItem } from '../../../domain/captures/items.ts'
import { useOutbox } from '../../../domain/posts/outbox.ts'
import type { CloudActions } from '../cloud/cloud-actions.ts'
import type { CloudCopies } from '../cloud/cloud-copies.ts'
import type { Questions } from '../dialogs/questions.ts'
import type { FileEdits } from '../editing/file-edits.ts'
import type { Viewer } from '../editing/viewer.ts'
import type { LocalCaptures } from './local-captures.ts'

/** Whether copies in the cloud have been looked for. "unchecked": the service didn't answer for all of them. */
export type CopyCheck = 'idle' | 'checking' | 'unchecked'

interface DeletionOptions {
  local: LocalCaptures
  cloud: CloudCopies
  viewer: Viewer
  questions: Questions
  edits: FileEdits
  cloudActions: CloudActions
}

/** Several checks run at once, because the player waits until all are done. */
const CHECKS_AT_ONCE = 6

/** Looks for clips' copies in the cloud before their files are deleted. A newer check ends an older one. */
export function useCopyCheck(cloud: CloudCopies) {
  const state = ref<CopyCheck>('idle')
  let generation = 0

  /** Returns false if the service couldn't tell whether the screenshot's copy still exists. */
  async function confirmCopy(snip: LibraryItem, cloudClipId: string, isCurrent: () => boolean): Promise<boolean> {
    const { status } = await cloud.api.find(cloudClipId)
    if (status === 'not-found' && isCurrent()) cloud.forgetCopy(snip)
    return status !== 'error'
  }

  /** Returns false if the service couldn't tell. */
  async function findCopy(item: LibraryItem, isCurrent: () => boolean): Promise<boolean> {
    const { id } = item
    if (!isClip(item)) return confirmCopy(item, cloud.linkOf(item) ?? '', isCurrent)
    const answer = await getBridge()
      ?.media.findCloudCopy(id)
      .catch(() => undefined)
    if (!isCurrent()) return true
    if (answer?.cloudClipId) cloud.link(id, answer.cloudClipId)
    else if (answer?.checked && cloud.linkOf(item)) cloud.link(id, null)
    return Boolean(answer?.checked || answer?.cloudClipId)
  }

  /** Whether the service must be asked: the loaded list may be too old or incomplete. */
  function isUnsure(item: LibraryItem): boolean {
    if (isClip(item)) return item.filePath !== ''
    const cloudClipId = cloud.linkOf(item)
    return item.filePath !== '' && cloudClipId !== undefined && !cloud.has(cloudClipId)
  }

  return {
    state,
    async run(items: readonly LibraryItem[]) {
      const mine = (generation += 1)
      const isCurrent = () => mine === generation
      const unsure = cloud.userId.value ? items.filter(isUnsure) : []
      state.value = unsure.length > 0 ? 'checking' : 'idle'
      const waiting = [...unsure]
      let isComplete = true
      async function work() {
        for (let item = waiting.shift(); item && isCurrent(); item = waiting.shift())
          isComplete = (await findCopy(item, isCurrent)) && isComplete
      }
      await Promise.all(Array.from({ length: CHECKS_AT_ONCE }, work))
      if (isCurrent()) state.value = isComplete ? 'idle' : 'unchecked'
    },
    stop() {
      generation += 1
      state.value = 'idle'
    },
  }
}

export const deleteFile = (local: LocalCaptures, item: LibraryItem): Promise<boolean> =>
  (isClip(item) ? local.deleteClip(item.id) : local.deleteSnip(item.id)).catch(() => false)

/** For a capture that the player deletes: a post of it that could not be sent goes, too. */
export async function deleteCapture(local: LocalCaptures, item: LibraryItem): Promise<boolean> {
  const isDeleted = await deleteFile(local, item)
  if (isDeleted) useOutbox().discard(item.id)
  return isDeleted
}

/** Deletes an item's file, after telling the player what would be lost. */
export function useDeletion({ local, cloud, viewer, questions, edits, cloudActions }: DeletionOptions) {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const check = useCopyCheck(cloud)
  const text = (name: string) => t(`pages.captures.confirmDelete.${name}`)

  /** Lists the copy that remains in the cloud. */
  async function keepListed(cloudClipId: string) {
    if (cloud.has(cloudClipId)) return
    const record = await cloud.api.get(cloudClipId)
    if (record) cloud.replace(record)
  }

  async function deleteHere(item: LibraryItem) {
    const cloudClipId = cloud.linkOf(item)
    if (!(await deleteCapture(local, item))) return toast.showError(t('pages.captures.deleteFailed'))
    cloud.unlink(item.id)
    if (viewer.isOpen(item)) viewer.close()
    toast.showSuccess(t('pages.captures.deleted'))
    if (cloudClipId) await keepListed(cloudClipId)
  }

  async function deleteEverywhere(item: LibraryItem) {
    const cloudClipId = cloud.linkOf(item)
    if (cloudClipId && !(await cloudActions.removeCopy(item, cloudClipId))) {
      return toast.showError(t('pages.captures.cloudRemoveFailed'))
    }
    await Promise.all([deleteHere(item), cloud.refreshAllowance()])
  }

  return (item: LibraryItem) => {
    if (edits.isLocked.value) return
    const choice = (label: string, act: (item: LibraryItem) => unknown) => ({
      label: text(label),
      kind: 'danger' as const,
      disabled: check.state.value === 'checking' || edits.isLocked.value,
      run() {
        close()
        act(item)
      },
    })
    const close = questions.ask(() => {
      const isInCloud = cloud.linkOf(item) !== undefined
      const body = check.state.value === 'checking' ? 'checking' : isInCloud ? 'bodyInCloud' : 'body'
      return {
        title: text('title'),
        texts: [text(body), ...(check.state.value === 'unchecked' ? [text('unchecked')] : [])],
        cancel: t('pages.captures.trim.cancel'),
        itemId: item.id,
        choices: isInCloud
          ? [choice('localOnly', deleteHere), choice('everywhere', deleteEverywhere)]
          : [choice('confirm', deleteHere)],
      }
    }, check.stop)
    void check.run([item])
  }
}
