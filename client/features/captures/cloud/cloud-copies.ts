import { computed, ref, shallowRef, watch } from 'vue'
import { useI18n } from 'vue-i18n'
import { getBridge } from '../../../core/build.ts'
import { useRead } from '../../../core/service/use-read.ts'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { isClip, type LibraryItem } from '../../../domain/captures/items.ts'
import {
  canPullCloudClip,
  cloudItemToLibraryItem,
  isRenderedCloudClip,
  isVodLikeCloudClip,
  sharedCloudClipIds,
  useCloudClipApi,
  type CloudClip,
} from '../../../domain/cloud/index.ts'
import { cloudEntryOf } from '../../../domain/library/card/cloud-entry.ts'
import type { LocalCaptures } from '../disk/local-captures.ts'
import { loadPinnedClips, savePinnedClips } from './stored-ids.ts'

const PAGE_SIZE = 100
/** Who deletes files here after their upload finds them only in this list. */
const MAX_PAGES = 100
/** How long other devices' changes far down in the list, such as new titles, may go unnoticed. */
const REREAD_MS = 10 * 60_000

export type CloudTab = 'snips' | 'clips' | 'renders' | 'vods'

function tabOf(record: CloudClip, item: LibraryItem): CloudTab {
  if (isRenderedCloudClip(record)) return 'renders'
  if (!isClip(item)) return 'snips'
  return isVodLikeCloudClip(record, item) ? 'vods' : 'clips'
}

/** Addresses may be others in each answer. */
const factsOf = (records: readonly CloudClip[] | null) =>
  JSON.stringify(records, (key, value: unknown) => (key.endsWith('Url') ? Boolean(value) : value))

/**
 * Connects the local library with the player's cloud library: which items have a copy there, and which are only there.
 */
export function useCloudCopies(local: LocalCaptures) {
  const { t } = useI18n()
  const session = useAuthenticationStore()
  const api = useCloudClipApi()
  const userId = computed(() => (session.isAuthenticated ? session.currentUser?.userId : undefined))

  const records = shallowRef<readonly CloudClip[]>([])
  const isLoaded = ref(false)
  /** The library could not be loaded, and was never loaded before. */
  const hasFailed = ref(false)
  const isLoading = computed(() => userId.value !== undefined && !isLoaded.value && !hasFailed.value)
  /** Increases after each load, successful or not. */
  const loads = ref(0)
  const space = useRead(
    async () => {
      const found = userId.value ? await api.allowance() : null
      return found ? { status: 'ok' as const, data: found } : { status: 'error' as const }
    },
    { by: () => userId.value },
  )
  const pinningId = ref<string>()
  /** The id of an item's copy, or null if it has none. Newer than the host's list. */
  const links = shallowRef<ReadonlyMap<string, string | null>>(new Map())
  const unlinkedAt = new Map<string, number>()
  /**
   * The records, and ids of pinned ones, by which the list places its cards. While the pointer is over it, news from the
   * cloud waits, so that no card moves.
   */
  const placed = shallowRef<readonly CloudClip[]>([])
  const pinnedIds = shallowRef<ReadonlySet<string>>(new Set())
  const isPlaced = ref(false)
  let mustHoldStill = false
  /** Copies that the player has removed. The answer to an earlier request may still contain them. */
  const droppedIds = new Set<string>()
  let generation = 0
  let readAt = 0

  const recordsById = computed(() => new Map(records.value.map((record) => [record.cloudClipId, record])))
  const receivedIds = computed(() => sharedCloudClipIds(records.value))

  function linkOf(item: LibraryItem): string | undefined {
    if (!userId.value) return undefined
    const learned = links.value.get(item.id)
    const cloudClipId = learned === undefined ? item.cloudClipId : (learned ?? undefined)
    // Equal screenshots share one copy, so another item may have lost it.
    return cloudClipId && droppedIds.has(cloudClipId) ? undefined : cloudClipId
  }

  const recordOf = (item: LibraryItem) => recordsById.value.get(linkOf(item) ?? '')

  const describe = (record: CloudClip) =>
    cloudEntryOf(record, {
      pinning: record.cloudClipId === pinningId.value,
      received: receivedIds.value.has(record.cloudClipId),
    })
  // Cached, so that cards only get a new entry when something has changed.
  const entries = computed(() => new Map(records.value.map((record) => [record.cloudClipId, describe(record)])))
  const entryOf = (item: LibraryItem) => entries.value.get(linkOf(item) ?? '')

  const isPinned = (item: LibraryItem) => pinnedIds.value.has(linkOf(item) ?? '')
  const isReceived = (item: LibraryItem) => receivedIds.value.has(linkOf(item) ?? '')

  // Returns the same entry object for the same record, so that values cached by it stay valid.
  const mapped = new WeakMap<CloudClip, LibraryItem>()
  function itemOf(record: CloudClip): LibraryItem {
    const item = mapped.get(record) ?? cloudItemToLibraryItem(record, t('pages.content.cloud.sourceName'))
    mapped.set(record, item)
    return item
  }

  /** What is only in the cloud, by tab. */
  const cloudOnly = computed(() => {
    const here = new Set(
      [...local.clips.value, ...local.screenshots.value].flatMap((item) => [linkOf(item), item.cloudClipId]),
    )
    const tabs: Record<CloudTab, LibraryItem[]> = { snips: [], clips: [], renders: [], vods: [] }
    for (const record of placed.value) {
      const item = itemOf(record)
      if (!here.has(record.cloudClipId)) tabs[tabOf(record, item)].push(item)
    }
    return tabs
  })

  function link(itemId: string, cloudClipId: string | null) {
    links.value = new Map(links.value).set(itemId, cloudClipId)
  }

  /** Call it when an item's file has changed. Its old copy doesn't count any more, until the host names a new one. */
  function unlink(itemId: string, since = Date.now()) {
    link(itemId, null)
    unlinkedAt.set(itemId, since)
  }

  function forgetCopy(item: LibraryItem) {
    unlink(item.id)
    void getBridge()
      ?.media.forgetCloudCopy(item.id)
      .catch(() => {})
  }

  // Once the host has linked a changed clip to its new copy, its list is correct again.
  watch(local.clips, (clips) => {
    if (unlinkedAt.size === 0) return
    const listed = new Map(clips.map((clip) => [clip.id, clip]))
    const kept = new Map(links.value)
    for (const [id, since] of unlinkedAt) {
      const clip = listed.get(id)
      if (clip && (clip.cloudStale || (clip.cloudLinkedAt ?? 0) < since)) continue
      unlinkedAt.delete(id)
      if (clip && kept.get(id) === null) kept.delete(id)
    }
    links.value = kept
  })

  // A screenshot that was edited has no copy until the host names one.
  watch(local.screenshots, (listed, before) => {
    const addresses = new Map(before.map(({ id, mediaUrl }) => [id, mediaUrl]))
    const changed = listed.filter(({ id, mediaUrl }) => links.value.has(id) && addresses.get(id) !== mediaUrl)
    if (changed.length === 0) return
    const kept = new Map(links.value)
    for (const { id } of changed) kept.delete(id)
    links.value = kept
  })

  const pinnedNow = () => records.value.filter(({ pinned }) => pinned).map(({ cloudClipId }) => cloudClipId)
  const rememberPins = () => savePinnedClips(userId.value, pinnedNow())

  function showLate() {
    if (!isLoaded.value) return
    placed.value = records.value
    isPlaced.value = true
    pinnedIds.value = new Set(pinnedNow())
  }

  async function load() {
    const mine = (generation += 1)
    if (!userId.value) return
    hasFailed.value = false
    const found = new Map<string, CloudClip>()
    for (let page = 0; page < MAX_PAGES; page += 1) {
      const answer = await api.library(page, PAGE_SIZE)
      if (mine !== generation) return
      if (!answer) {
        hasFailed.value = !isLoaded.value
        loads.value += 1
        return
      }
      for (const record of answer) if (!found.has(record.cloudClipId)) found.set(record.cloudClipId, record)
      if (answer.length < PAGE_SIZE) break
    }
    records.value = [...found.values()].filter(({ cloudClipId }) => !droppedIds.has(cloudClipId))
    isLoaded.value = true
    readAt = Date.now()
    if (!mustHoldStill) showLate()
    rememberPins()
    loads.value += 1
  }

  /**
   * For each time the player returns: reads all pages only if something was changed elsewhere. What is new comes first,
   * and what was deleted leaves room.
   */
  async function catchUp() {
    if (!userId.value || isLoading.value) return
    const used = space.data?.usedBytes
    const [first] = await Promise.all([api.library(0, PAGE_SIZE), space.refresh()])
    const isSame = factsOf(first) === factsOf(records.value.slice(0, PAGE_SIZE)) && used === space.data?.usedBytes
    if (!first || (isLoaded.value && isSame && Date.now() - readAt < REREAD_MS)) loads.value += 1
    else await load()
  }

  function replace(record: CloudClip) {
    if (droppedIds.has(record.cloudClipId)) return
    for (const list of [records, placed]) {
      const isKnown = list.value.some(({ cloudClipId }) => cloudClipId === record.cloudClipId)
      const others = list.value.map((each) => (each.cloudClipId === record.cloudClipId ? record : each))
      list.value = isKnown ? others : [record, ...others]
    }
  }

  async function refresh(cloudClipId: string) {
    const asked = userId.value
    const record = await api.get(cloudClipId)
    if (record && asked === userId.value) replace(record)
  }

  // The new copy of an edited clip has replaced the old one. If the clip was posted before that, the new copy must be
  // marked, too.
  watch(local.clips, (clips, before) => {
    const linkedAt = new Map(before.map((clip) => [clip.id, clip.cloudLinkedAt]))
    for (const { id, cloudClipId = '', cloudLinkedAt } of clips) {
      const isReplaced = (linkedAt.get(id) ?? cloudLinkedAt) !== cloudLinkedAt
      if (isReplaced && recordsById.value.has(cloudClipId)) void refresh(cloudClipId)
    }
  })

  async function setPinned({ cloudClipId, pinned }: CloudClip): Promise<boolean> {
    pinningId.value = cloudClipId
    const record = await api.setPinned(cloudClipId, !pinned)
    pinningId.value = undefined
    if (!record) return false
    replace(record)
    const others = [...pinnedIds.value].filter((id) => id !== cloudClipId)
    pinnedIds.value = new Set(record.pinned ? [...others, cloudClipId] : others)
    if (isLoaded.value) rememberPins()
    return true
  }

  function clear() {
    records.value = placed.value = []
    isLoaded.value = isPlaced.value = hasFailed.value = false
    links.value = new Map()
    unlinkedAt.clear()
    droppedIds.clear()
  }

  /** After a change of account, nothing from the last one's library may remain visible. */
  watch(
    userId,
    (id) => {
      clear()
      pinnedIds.value = loadPinnedClips(id)
      void load()
    },
    { immediate: true, flush: 'sync' },
  )

  return {
    userId,
    isLoaded,
    /** The list has what the library held when it was loaded. */
    isPlaced,
    hasFailed,
    isLoading,
    loads,
    allowance: computed(() => space.data),
    pinningId,
    cloudOnly,
    linkOf,
    recordOf,
    entryOf,
    isPinned,
    isReceived,
    canPull: (item: LibraryItem) => {
      const record = item.filePath ? undefined : recordOf(item)
      return record !== undefined && canPullCloudClip(record)
    },
    has: (cloudClipId: string) => recordsById.value.has(cloudClipId),
    tabOfRecord(cloudClipId: string): CloudTab | undefined {
      const record = recordsById.value.get(cloudClipId)
      return record && tabOf(record, itemOf(record))
    },
    /** While the pointer is over the list, news from the cloud waits until it has left, or `showLate` is called. */
    holdStill(isPointedAt: boolean) {
      mustHoldStill = isPointedAt
      if (!isPointedAt) showLate()
    },
    showLate,
    link,
    unlink,
    forgetCopy,
    replace,
    /** Reads an item again that can't be played: if it is only in the cloud, its address may have expired. */
    async renew(item: LibraryItem) {
      if (!item.filePath) await refresh(item.id)
    },
    drop(cloudClipId: string) {
      droppedIds.add(cloudClipId)
      for (const list of [records, placed]) list.value = list.value.filter((each) => each.cloudClipId !== cloudClipId)
    },
    setPinned,
    load,
    catchUp,
    refreshAllowance: space.refresh,
    api,
  }
}
export type CloudCopies = ReturnType<typeof useCloudCopies>
