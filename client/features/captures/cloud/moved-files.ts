import { defineStore } from 'pinia'
import { computed, onScopeDispose, shallowRef, watch } from 'vue'
import { oneAtATime } from '../../../../shared/turns.ts'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { isClip, isOwnCapture, type LibraryItem } from '../../../domain/captures/items.ts'
import { useClipCloudChoices } from '../../../domain/cloud/cloud-choices.ts'
import { settleCloudCopy } from '../../../domain/cloud/index.ts'
import { deleteFile } from '../disk/deletion.ts'
import type { LocalCaptures } from '../disk/local-captures.ts'
import type { CloudCopies } from './cloud-copies.ts'
import { loadMovedFiles, saveMovedFiles } from './stored-ids.ts'

interface MovedFilesOptions {
  local: LocalCaptures
  cloud: CloudCopies
  /** Something shows the file or is changing it. */
  isInUse: (id: string) => boolean
}

/**
 * Local files to be deleted once they are in the cloud. The list is kept when the page that uploaded them is closed.
 */
export const useFilesToMove = defineStore('files-to-move', () => {
  const session = useAuthenticationStore()
  const { choices, loaded: areChoicesLoaded } = useClipCloudChoices()
  const userId = computed(() => (session.isAuthenticated ? session.currentUser?.userId : undefined))
  /** For each id, the file's address at the time of the upload. */
  const waiting = shallowRef<ReadonlyMap<string, string>>(new Map())
  watch(userId, (id) => (waiting.value = loadMovedFiles(id)), { immediate: true, flush: 'sync' })
  watch(waiting, (files) => saveMovedFiles(userId.value, files), { flush: 'sync' })

  /**
   * Whether a file may be deleted. Another program's file may not, and neither may a clip with an original, because the
   * original isn't in the cloud.
   */
  const isWanted = (item: LibraryItem) =>
    isClip(item)
      ? choices.value.autoDeleteLocal && isOwnCapture(item) && !item.hasOriginal
      : choices.value.screenshotAutoDeleteLocal

  return {
    waiting,
    areChoicesLoaded,
    isWanted,
    /** Call it when an item has been saved to the cloud. */
    add(item: LibraryItem) {
      if (!item.ofOtherPlayer && isWanted(item)) waiting.value = new Map(waiting.value).set(item.id, item.mediaUrl)
    },
    drop: (id: string) => (waiting.value = new Map([...waiting.value].filter(([each]) => each !== id))),
  }
})

/** Deletes each file once the service has confirmed its copy and nothing uses the file. */
export function useMovedFiles({ local, cloud, isInUse }: MovedFilesOptions) {
  const files = useFilesToMove()

  /** After the player has left this page, another one may need the files, so nothing is deleted. */
  let hasLeft = false
  onScopeDispose(() => (hasLeft = true))

  const listed = computed(() => [...local.clips.value, ...local.screenshots.value])
  const find = (id: string) => listed.value.find((item) => item.id === id)
  /** Right after a sign-in, the player's own files are among them until the lists are read again. */
  const others = computed(() => new Set(listed.value.flatMap(({ id, ofOtherPlayer }) => (ofOtherPlayer ? id : []))))
  const mustStay = (id: string) => others.value.has(id) || isInUse(id)

  async function findCopy(item: LibraryItem) {
    const { ok, cloudClipId } = await settleCloudCopy(item)
    return ok && cloudClipId ? cloud.api.get(cloudClipId) : null
  }

  async function move(item: LibraryItem) {
    const { id, mediaUrl } = item
    const userId = cloud.userId.value
    const record = await findCopy(item)
    const now = find(id)
    const isUnchanged = now !== undefined && now.mediaUrl === mediaUrl && files.isWanted(now)
    if (!record || !isUnchanged || hasLeft || mustStay(id) || userId !== cloud.userId.value) return
    cloud.replace(record)
    if (await deleteFile(local, now)) cloud.unlink(id)
  }

  /** Before all is loaded, a file could seem to be gone, or to be kept here. */
  const isKnown = computed(() => files.areChoicesLoaded && local.isComplete.value)

  const moveAll = oneAtATime(async () => {
    if (!isKnown.value) return
    for (const [id, uploadedUrl] of files.waiting) {
      if (hasLeft) return
      const item = find(id)
      // A screenshot that was edited after its upload isn't the same as its copy.
      const isStill = item && files.isWanted(item) && (isClip(item) || item.mediaUrl === uploadedUrl)
      if (isStill && !mustStay(id)) await move(item)
      if (!isStill || !find(id)) files.drop(id)
    }
  })
  const free = computed(() => [...files.waiting.keys()].filter((id) => !mustStay(id)).join('\n'))
  watch([free, cloud.loads, isKnown], ([ids]) => ids && void moveAll())
}
