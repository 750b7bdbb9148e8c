/*
 * Keeps the filters, the chosen games and the mode of the activity list, and loads its pages by
 * them. The `read` callback looks at these refs whenever a page is requested, so they must be set
 * before the list is reloaded. Hosted activities are read without filters or games, and a changed
 * filter leads back to everybody's activities. The active preset is worked out from mode and
 * filters, not stored.
 */
import { computed, ref } from 'vue'
import { createPagedList } from '../../core/service/paged-list.ts'
import { useActivitiesApi, type ActivityFilters, type ActivitySort } from './activities-api.ts'
import type { Activity } from './activity.ts'

const PAGE_SIZE = 12

/** The quick filters above the list. */
export type ActivityPreset = 'all' | 'coop' | 'openNow' | 'streamingNow' | 'hosting'

export interface SelectedGame {
  readonly id: string
  readonly name: string
  readonly coverImageLink: string | null
}

type PresetFilters = Pick<ActivityFilters, 'privacy' | 'minRemainingPlayers' | 'streamingNow'>

/**
 * `hosting` is missing because it is a mode with its own endpoint, not a set of filters.
 */
const presetFilters: Readonly<Record<Exclude<ActivityPreset, 'hosting'>, PresetFilters>> = {
  all: {},
  coop: { privacy: 'PUBLIC', minRemainingPlayers: 1 },
  openNow: { minRemainingPlayers: 1 },
  streamingNow: { streamingNow: true },
}

/**
 * Finds the preset that fits the filters, however they were set. One free place with `PUBLIC`
 * gives `coop`, and without a privacy `openNow`; two free places, or `PRIVATE`, fit no quick
 * filter and give `all`. Streaming wins over the rest.
 */
function presetOf({ privacy, minRemainingPlayers, streamingNow }: ActivityFilters): ActivityPreset {
  if (streamingNow) return 'streamingNow'
  if (minRemainingPlayers !== 1 || privacy === 'PRIVATE') return 'all'
  return privacy ? 'coop' : 'openNow'
}

const isAnySet = (...filters: unknown[]) => filters.some((filter) => filter !== undefined)

/** The list of activities: everybody's as the filters narrow it, or those that the player hosts. */
export function createActivityFeed() {
  const api = useActivitiesApi()
  const filters = ref<ActivityFilters>({ sort: 'NEW' })
  const selectedGames = ref<readonly SelectedGame[]>([])
  const mode = ref<'all' | 'hosting'>('all')

  const list = createPagedList<Activity>({
    read: (page, size) =>
      mode.value === 'hosting'
        ? api.getMyHostedActivities(page, size)
        : api.getActivities(
            page,
            size,
            filters.value,
            selectedGames.value.map(({ id }) => id),
          ),
    idOf: ({ id }) => id,
    size: PAGE_SIZE,
  })

  function load(next: 'all' | 'hosting') {
    mode.value = next
    return list.reload()
  }
  const loadFeed = () => load('all')

  function applyFilters(changes: Partial<ActivityFilters>) {
    // A change to `undefined` overwrites the old value, which is how a single filter is taken
    // away.
    filters.value = { ...filters.value, ...changes }
    return loadFeed()
  }

  function clearFilters() {
    // The order is no filter, so it survives.
    filters.value = { sort: filters.value.sort }
    selectedGames.value = []
    return loadFeed()
  }

  return {
    list,
    filters,
    selectedGames,
    feed: list.items,
    /** The status of the first page. A later page that fails only offers a retry. */
    feedStatus: computed(() => (list.state.hasLoaded || list.state.status === 'done' ? 'ready' : list.state.status)),
    hasMore: computed(() => list.state.hasLoaded && !list.state.isComplete),
    loadingMore: computed(() => list.state.hasLoaded && list.state.status === 'loading'),
    activePreset: computed(() => (mode.value === 'hosting' ? 'hosting' : presetOf(filters.value))),
    activeFilterCount: computed(() => {
      // Counts groups, not fields: a minimum and a maximum of total players make one. Sort and
      // `streamingNow` are not counted, while a `hasDiscord` of false is, since only undefined
      // means unset.
      const { privacy, hasDiscord, ...bounds } = filters.value
      return [
        isAnySet(privacy),
        isAnySet(hasDiscord),
        isAnySet(bounds.minTotalPlayers, bounds.maxTotalPlayers),
        isAnySet(bounds.minRemainingPlayers, bounds.maxRemainingPlayers),
        selectedGames.value.length > 0,
      ].filter(Boolean).length
    }),
    loadFeed,
    loadHosted: () => load('hosting'),
    loadMore: list.loadMore,
    refreshFeed: list.refresh,
    applyFilters,
    // The three preset fields are emptied first. Otherwise going from `coop` to `streamingNow`
    // would keep `PUBLIC` and one free place. Other filters and the order stay.
    applyPreset: (preset: Exclude<ActivityPreset, 'hosting'>) =>
      applyFilters({
        privacy: undefined,
        minRemainingPlayers: undefined,
        streamingNow: undefined,
        ...presetFilters[preset],
      }),
    setSort: (sort: ActivitySort) => applyFilters({ sort }),
    async addGameFilter(game: SelectedGame) {
      // Choosing a game twice changes nothing and loads nothing.
      if (selectedGames.value.some(({ id }) => id === game.id)) return
      selectedGames.value = [...selectedGames.value, game]
      await loadFeed()
    },
    removeGameFilter(gameId: string) {
      selectedGames.value = selectedGames.value.filter(({ id }) => id !== gameId)
      return loadFeed()
    },
    clearFilters,
    // Unlike `clearFilters`, this also resets the order and the mode, and it does not load again.
    resetFeed() {
      list.reset()
      filters.value = { sort: 'NEW' }
      selectedGames.value = []
      mode.value = 'all'
    },
  }
}
