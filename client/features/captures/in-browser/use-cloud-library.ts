import { refDebounced } from '@vueuse/core'
import { computed, ref, watch } from 'vue'
import { createPagedList } from '../../../core/service/paged-list.ts'
import type { LibraryItem } from '../../../domain/captures/items.ts'
import {
  cloudClipDate,
  cloudItemToLibraryItem,
  sharedCloudClipIds,
  useCloudClipApi,
  type CloudClip,
  type CloudClipTab,
} from '../../../domain/cloud/index.ts'
import { ALL, filterSource, type SortKey, type SourceFilter } from '../../../domain/library/list/filters.ts'
import { KINDS, useLibraryCounts } from './library-counts.ts'

const PAGE_SIZE = 40
const SEARCH_PAUSE_MS = 250
const PROGRESS_CHECK_MS = 3000

const timeOf = (clip: CloudClip) => Date.parse(cloudClipDate(clip)) || 0
export const isReady = ({ status }: CloudClip) => status === 'READY'
const isBeingMade = ({ status }: CloudClip) => status !== 'READY' && status !== 'FAILED'

/** The player's cloud library, loaded page by page for the chosen tab and filters. */
export function useCloudLibrary(sourceName: () => string) {
  const api = useCloudClipApi()
  const kind = ref<CloudClipTab>('clips')
  const game = ref(ALL)
  const experience = ref(ALL)
  const source = ref<SourceFilter>('both')
  const sort = ref<SortKey>('newest')
  const search = ref('')
  const searched = refDebounced(
    computed(() => search.value.trim()),
    SEARCH_PAUSE_MS,
  )
  const counts = useLibraryCounts({ kind, game })

  const query = computed(() => ({
    ...KINDS[kind.value],
    game: game.value === ALL ? undefined : (counts.gameName(game.value) ?? game.value),
    ugc: experience.value === ALL ? undefined : experience.value,
    sort: sort.value === 'date' ? 'newest' : sort.value,
    search: searched.value || undefined,
  }))

  const list = createPagedList<CloudClip>({
    size: PAGE_SIZE,
    idOf: ({ cloudClipId }) => cloudClipId,
    async read(number, size) {
      const content = await api.library(number, size, query.value)
      // The service doesn't say how many clips there are. After a full page, there may be another.
      return content
        ? { status: 'ok', data: { content, page: { number, totalPages: number + (content.length === size ? 2 : 1) } } }
        : { status: 'error' }
    },
  })

  watch(game, () => (experience.value = ALL), { flush: 'sync' })
  watch(
    () => JSON.stringify(query.value),
    () => void list.reload(),
  )
  watch(kind, () => void counts.refresh())

  // Returns the same item for the same record, so that cards are only drawn again when something has changed.
  let items = new WeakMap<CloudClip, LibraryItem>()
  watch(sourceName, () => (items = new WeakMap()), { flush: 'sync' })
  function itemOf(clip: CloudClip): LibraryItem {
    const item = items.get(clip) ?? cloudItemToLibraryItem(clip, sourceName())
    items.set(clip, item)
    return item
  }

  const receivedIds = computed(() => sharedCloudClipIds(list.items))
  const shown = computed<readonly CloudClip[]>(() => {
    const clips = new Map(list.items.map((clip) => [itemOf(clip), clip]))
    const found =
      kind.value === 'clips'
        ? filterSource([...clips.keys()], source.value, ({ id }) => receivedIds.value.has(id))
        : [...clips.keys()]
    const listed = found.flatMap((item) => clips.get(item) ?? [])
    // The service lists a clip that was cut from an old one with the new ones, so this sorts by the time of the
    // recording.
    if (sort.value === 'date') listed.sort((a, b) => timeOf(b) - timeOf(a))
    return listed.toSorted((a, b) => Number(b.pinned) - Number(a.pinned))
  })

  // The service can't filter by source. So further pages are loaded until there is a clip of the chosen one.
  const isLooking = computed(
    () => shown.value.length === 0 && list.state.status !== 'error' && !(list.state.hasLoaded && list.state.isComplete),
  )
  watch([isLooking, () => list.state.status], ([looks, status]) => {
    if (looks && status === 'done') void list.loadMore()
  })

  function replace(record: CloudClip) {
    const place = list.items.findIndex(({ cloudClipId }) => cloudClipId === record.cloudClipId)
    if (place >= 0) list.items[place] = record
  }

  /** Checks clips that the service is still making, until they are ready. */
  const unfinished = computed(() => list.items.filter(isBeingMade).map(({ cloudClipId }) => cloudClipId))
  watch(unfinished, (ids, _, onCleanup) => {
    if (ids.length === 0) return
    const timer = setInterval(async () => {
      for (const record of await Promise.all(ids.map(api.get))) if (record && !isBeingMade(record)) replace(record)
    }, PROGRESS_CHECK_MS)
    onCleanup(() => clearInterval(timer))
  })

  return {
    kind,
    game,
    experience,
    source,
    sort,
    search,
    searched,
    counts,
    list,
    shown,
    isLooking,
    itemOf,
    isReceived: (clip: CloudClip) => receivedIds.value.has(clip.cloudClipId),
    replace,
    showKind(next: CloudClipTab) {
      if (next === kind.value) return
      kind.value = next
      game.value = experience.value = ALL
      source.value = 'both'
      if (next === 'screenshots' && sort.value === 'duration') sort.value = 'newest'
    },
    refresh: () => Promise.all([list.refresh(), counts.refresh()]),
    /** Starts from the beginning, so that a failure is shown. */
    reload: () => Promise.all([list.reload(), counts.refresh()]),
  }
}
export type CloudLibrary = ReturnType<typeof useCloudLibrary>
