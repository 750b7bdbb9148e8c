import { computed, onScopeDispose, shallowRef, watch } from 'vue'
import type { ClipCloudChoices } from '../../../../shared/bridge/settings.ts'
import { isClip, type LibraryItem } from '../../../domain/captures/items.ts'
import type { CloudChoices } from '../../../domain/cloud/cloud-choices.ts'
import { settleCloudCopy } from '../../../domain/cloud/index.ts'
import { deleteFile } from '../disk/deletion.ts'
import type { LocalCaptures } from '../disk/local-captures.ts'
import { oneAtATime } from '../disk/one-at-a-time.ts'
import type { CloudCopies } from './cloud-copies.ts'
import { loadMovedFiles, saveMovedFiles } from './stored-ids.ts'

interface MovedFilesOptions {
  local: LocalCaptures
  cloud: CloudCopies
  choices: CloudChoices['choices']
  /** Something shows the file or works on it. */
  isInUse: (id: string) => boolean
}

/** Whether the player wants such a file off this PC. One that keeps an original stays, for that is nowhere else. */
export const mustMove = (item: LibraryItem, { autoDeleteLocal, screenshotAutoDeleteLocal }: ClipCloudChoices) =>
  isClip(item) ? autoDeleteLocal && !item.hasOriginal : screenshotAutoDeleteLocal

/**
 * Files that the player wants off this PC once they are in the cloud. Each goes when the service has shown its copy and
 * nothing uses it.
 */
export function useMovedFiles({ local, cloud, choices, isInUse }: MovedFilesOptions) {
  /** By id, the file's address as it was uploaded. */
  const waiting = shallowRef<ReadonlyMap<string, string>>(new Map())

  /** What the player went on to may need the files. */
  let hasLeft = false
  onScopeDispose(() => (hasLeft = true))

  const find = (id: string) => [...local.clips.value, ...local.screenshots.value].find((item) => item.id === id)
  const isWanted = (item: LibraryItem) => mustMove(item, choices.value)

  async function findCopy(item: LibraryItem) {
    const { ok, cloudClipId } = await settleCloudCopy(item)
    return ok && cloudClipId ? cloud.api.get(cloudClipId) : null
  }

  async function move(item: LibraryItem) {
    const { id, mediaUrl } = item
    const userId = cloud.userId.value
    const record = await findCopy(item)
    const now = find(id)
    const isUnchanged = now !== undefined && now.mediaUrl === mediaUrl && isWanted(now)
    if (!record || !isUnchanged || hasLeft || isInUse(id) || userId !== cloud.userId.value) return
    cloud.replace(record)
    if (await deleteFile(local, now)) cloud.unlink(id)
  }

  const moveAll = oneAtATime(async () => {
    if (local.loading.value) return
    for (const [id, uploadedUrl] of waiting.value) {
      if (hasLeft) return
      const item = find(id)
      // A screenshot that was drawn on since is another picture than its copy.
      const isStill = item && isWanted(item) && (isClip(item) || item.mediaUrl === uploadedUrl)
      if (isStill && !isInUse(id)) await move(item)
      if (!isStill || !find(id)) waiting.value = new Map([...waiting.value].filter(([each]) => each !== id))
    }
  })
  const free = computed(() => [...waiting.value.keys()].filter((id) => !isInUse(id)).join('\n'))
  watch([free, cloud.loads, local.loading], ([ids]) => ids && void moveAll())
  // Some were saved while the player was elsewhere.
  watch(cloud.userId, (userId) => (waiting.value = loadMovedFiles(userId)), { immediate: true, flush: 'sync' })
  watch(waiting, (files) => saveMovedFiles(cloud.userId.value, files), { flush: 'sync' })

  return {
    /** The item has just been saved to the cloud. */
    add(item: LibraryItem) {
      if (isWanted(item)) waiting.value = new Map(waiting.value).set(item.id, item.mediaUrl)
    },
  }
}
