import { computed, onScopeDispose, shallowRef, watch, type Ref } from 'vue'
import type { LibraryClip } from '../../../../shared/records/library.ts'
import { oneAtATime } from '../../../../shared/turns.ts'
import { getBridge } from '../../../core/build.ts'
import { isClip, type LibraryItem } from '../../../domain/captures/items.ts'
import { loadIdList, saveIdList } from '../cloud/stored-ids.ts'

export interface PulledClipsOptions {
  /** Where the list is stored; undefined while signed out. */
  storageKey: () => string | undefined
  clips: Readonly<Ref<readonly LibraryClip[]>>
  /** The list of clips is complete, so that a missing clip doesn't exist. */
  isListed: () => boolean
  refresh: () => Promise<unknown>
  deleteClip: (id: string) => Promise<boolean>
  /** Something on the page shows the clip or is changing it. */
  isInUse: (id: string) => boolean
  /** Local copies were deleted. The cloud still has them. */
  onDropped: () => void
}

const added = (ids: ReadonlySet<string>, id: string) => new Set([...ids, id])
const removed = (ids: ReadonlySet<string>, id: string) => new Set([...ids].filter((each) => each !== id))

/**
 * Downloads clips that are only in the cloud when the player edits one. After the edited clip was uploaded, the local
 * file is deleted again, unless it has an original that the player could return to.
 */
export function usePulledClips(options: PulledClipsOptions) {
  const media = getBridge()?.media
  const pulled = shallowRef<ReadonlySet<string>>(new Set())
  /** Downloaded clips that are being edited. */
  const held = shallowRef<ReadonlySet<string>>(new Set())
  /** Cloud ids of clips that are being downloaded. */
  const pulling = shallowRef<ReadonlySet<string>>(new Set())

  const isPulling = ({ cloudClipId }: LibraryItem) => cloudClipId !== undefined && pulling.value.has(cloudClipId)
  const isFree = (id: string) => !held.value.has(id) && !options.isInUse(id)
  const clipById = (id: string) => options.clips.value.find((clip) => clip.id === id)

  function setPulled(ids: ReadonlySet<string>) {
    pulled.value = ids
    saveIdList(options.storageKey(), ids)
  }

  async function fetchCopy(cloudClipId: string): Promise<LibraryClip | undefined> {
    const answer = await media?.pullCloudClip(cloudClipId)
    if (!answer?.ok || !answer.clipId) return undefined
    const { clipId } = answer
    held.value = added(held.value, clipId)
    setPulled(added(pulled.value, clipId))
    await options.refresh().catch(() => {})
    const clip = clipById(clipId)
    if (!clip) held.value = removed(held.value, clipId)
    return clip
  }

  /** The item itself if its file is here, otherwise its downloaded copy. */
  async function pull(item: LibraryItem): Promise<LibraryItem | undefined> {
    if (item.filePath) return item
    const { cloudClipId } = item
    if (!media || !isClip(item) || !cloudClipId || isPulling(item)) return undefined
    pulling.value = added(pulling.value, cloudClipId)
    try {
      return await fetchCopy(cloudClipId)
    } catch {
      return undefined
    } finally {
      pulling.value = removed(pulling.value, cloudClipId)
    }
  }

  /** Returns false if there is no file. */
  async function withLocal<Item extends LibraryItem>(item: Item, act: (local: Item) => unknown): Promise<boolean> {
    const local = await pull(item)
    if (!local) return false
    try {
      await act(local as Item)
    } finally {
      held.value = removed(held.value, local.id)
    }
    return true
  }

  /** After the player has left this page, another one may need the copies, so nothing is deleted. */
  let hasLeft = false
  onScopeDispose(() => (hasLeft = true))

  /** Returns true if the clip's local copy was deleted. */
  async function settleOne(id: string): Promise<boolean> {
    const clip = clipById(id)
    if (!clip || clip.hasOriginal) {
      setPulled(removed(pulled.value, id))
      return false
    }
    const answer = await media?.settleCloudCopy(id).catch(() => undefined)
    const mayGo = answer?.ok && !hasLeft && isFree(id)
    if (!mayGo || !(await options.deleteClip(id).catch(() => false))) return false
    setPulled(removed(pulled.value, id))
    return true
  }

  const settle = oneAtATime(async () => {
    let hasDropped = false
    for (const id of pulled.value) {
      if (hasLeft || !options.isListed()) return
      if (isFree(id)) hasDropped = (await settleOne(id)) || hasDropped
    }
    if (hasDropped) options.onDropped()
  })

  watch(options.storageKey, (key) => (pulled.value = new Set(loadIdList(key))), { immediate: true })
  const free = computed(() => (options.isListed() ? [...pulled.value].filter(isFree).join('\n') : ''))
  watch(free, (ids) => ids && void settle(), { immediate: true })

  return { isPulling, pull, withLocal }
}
