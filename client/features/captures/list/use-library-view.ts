/*
 * Derives what the library page lists from local captures and cloud copies. Items are split by
 * tab; those of the open tab are sorted, filtered by game, experience and search, for clips also
 * by source, and then grouped. Pinned items stay first through all these steps, and the grouping
 * relies on that. The last tab and whether there were streams are kept in stored values. switchTab
 * also stores the choice and resets the filters, which assigning to tab alone doesn't do.
 */
import { computed, ref, watch } from 'vue'
import type { LibraryClip } from '../../../../shared/records/library.ts'
import { readStored, writeStored } from '../../../core/stored-values.ts'
import { useClock } from '../../../core/time/clock.ts'
import { midnight } from '../../../core/time/relative-time.ts'
import { isOwnRender, isVodLike, itemDate, type LibraryItem } from '../../../domain/captures/items.ts'
import { ALL, filterSource, type SortKey, type SourceFilter } from '../../../domain/library/list/filters.ts'
import { groupByRecency, type RecencyGroup } from '../../../domain/library/list/recency-groups.ts'
import { useContentSectionStore } from '../../../domain/posts/content-create.ts'
import type { CloudCopies, CloudTab } from '../cloud/cloud-copies.ts'
import type { LocalCaptures } from '../disk/local-captures.ts'
import { isProcessing } from '../editing/viewer.ts'
import { filterLibrary, groupExperiences, groupGames, ofGame, sortLibrary } from './library-view.ts'

/** "styles" lists templates, and "more" tells guests about accounts, so these two have no captures. */
export type MediaTab = CloudTab | 'styles' | 'more'

const TAB_KEY = 'kestova.captures.tab'
/** Whether the last visit ended with recordings of streams. */
const STREAMS_KEY = 'kestova.captures.hasStreams'
const PLAYER_TABS: readonly MediaTab[] = ['snips', 'clips', 'renders', 'styles', 'vods']
const GUEST_TABS: readonly MediaTab[] = ['snips', 'clips', 'renders', 'more']

/**
 * The order of the checks matters: an own render that also looks like a stream recording counts as
 * a render.
 */
export const tabOfClip = (clip: LibraryClip): CloudTab =>
  isOwnRender(clip) ? 'renders' : isVodLike(clip) ? 'vods' : 'clips'

/**
 * Functions rather than values, so that computed values which call them can follow later changes.
 */
interface TabFacts {
  recordsStreams: () => boolean
  templateCount: () => number | undefined
}

/** What the library page shows: the tab, the items that pass the filters, and their order. */
export function useLibraryView(local: LocalCaptures, cloud: CloudCopies, { recordsStreams, templateCount }: TabFacts) {
  const clock = useClock()
  const content = useContentSectionStore()
  const allowed = computed(() => (cloud.userId.value ? PLAYER_TABS : GUEST_TABS))
  // Whether a guest has renders isn't known yet.
  const certain = allowed.value.filter((each) => each !== 'renders' || cloud.userId.value)
  // A stored name that isn't among these tabs is ignored, as if nothing had been stored.
  const lastTab = certain.find((each) => each === readStored(TAB_KEY))
  const tab = ref<MediaTab>(lastTab ?? 'snips')
  // False only when no usable tab was stored. The first tab found to have items is then opened.
  let isTabSettled = lastTab !== undefined

  const game = ref(ALL)
  const experience = ref(ALL)
  const search = ref('')
  const source = ref<SourceFilter>('both')
  const sort = ref<SortKey>('newest')

  // The screenshots are spread into a new array, so adding the cloud copies doesn't change the
  // local list. The order doesn't matter yet, as sorting comes later.
  const listed = computed(() => {
    const tabs: Record<CloudTab, LibraryItem[]> = {
      snips: [...local.screenshots.value],
      clips: [],
      renders: [],
      vods: [],
    }
    for (const clip of local.clips.value) tabs[tabOfClip(clip)].push(clip)
    for (const each of Object.keys(tabs) as CloudTab[]) tabs[each].push(...cloud.cloudOnly.value[each])
    return tabs
  })
  const hadStreams = readStored(STREAMS_KEY) === 'true'
  // Until the cloud copies are placed, the answer of the last visit keeps the tab from vanishing
  // and coming back. After that, only the listed items count.
  const hasStreams = computed(() => listed.value.vods.length > 0 || (hadStreams && !cloud.isPlaced.value))
  // Not immediate, so the stored value stays as it is until the answer changes.
  watch(hasStreams, (isSo) => writeStored(STREAMS_KEY, String(isSo)))
  function isWanted(each: MediaTab) {
    if (each === 'vods') return recordsStreams() || hasStreams.value
    // Without an account, the only renders are clips with captions.
    if (each === 'renders') return Boolean(cloud.userId.value) || listed.value.renders.length > 0
    return true
  }
  // The open tab stays in the row even if it isn't wanted, so it doesn't disappear while the
  // player is on it.
  const tabs = computed(() => allowed.value.filter((each) => each === tab.value || isWanted(each)))
  /** Unknown for a tab that may only look empty, because what is in the cloud isn't listed yet. */
  function countOf(each: MediaTab) {
    if (each === 'styles') return templateCount()
    if (each === 'more') return undefined
    // Guests have no cloud copies to wait for, so an empty tab counts as 0 at once. For a
    // signed-in player it stays undefined until the copies are placed.
    const lacksCloud = cloud.userId.value !== undefined && !cloud.isPlaced.value
    return listed.value[each].length || (lacksCloud ? undefined : 0)
  }

  /** Until the player has chosen a tab, the page opens one that isn't empty. */
  watch(
    () => (['snips', 'clips'] as const).find((each) => listed.value[each].length > 0),
    (filled) => {
      // Screenshots win if both lists have items. Once settled, captures that arrive later no
      // longer move the player to another tab.
      if (!filled || isTabSettled) return
      isTabSettled = true
      tab.value = filled
    },
    { immediate: true },
  )

  const listedTab = computed(() => (tab.value === 'styles' || tab.value === 'more' ? 'clips' : tab.value))
  /** All items of the tab, unfiltered. */
  const items = computed<readonly LibraryItem[]>(() => listed.value[listedTab.value])
  // Counted before any filter, so choosing a game or typing a search doesn't remove the other
  // games.
  const games = computed(() => groupGames(items.value))
  const ofChosenGame = computed(() => ofGame(items.value, game.value))
  const experiences = computed(() => {
    // With fewer than two games there is nothing to choose, so the experiences are offered
    // straight away.
    const isOneGame = game.value !== ALL || games.value.length < 2
    return tab.value !== 'snips' && isOneGame ? groupExperiences(ofChosenGame.value) : []
  })

  // Sorted before it is filtered, so that typing a search doesn't sort again.
  const sorted = computed(() => sortLibrary(items.value, sort.value, cloud.isPinned))
  const found = computed(() =>
    filterLibrary(sorted.value, { game: game.value, experience: experience.value, search: search.value }),
  )
  const shown = computed(() =>
    tab.value === 'clips' ? filterSource(found.value, source.value, cloud.isReceived) : found.value,
  )
  // Items still being processed are shown but can't be selected. If there are none, the same array
  // is passed on without a copy.
  const selectable = computed(() =>
    shown.value.some(isProcessing) ? shown.value.filter((item) => !isProcessing(item)) : shown.value,
  )

  // A number that changes only at midnight, so the groups aren't rebuilt at every tick of the
  // clock.
  const today = computed(() => midnight(clock.value).getTime())
  const groups = computed<RecencyGroup<LibraryItem>[]>(() => {
    // Any other order gives a single group, as date headings would not fit it.
    if (sort.value !== 'date') return [{ key: 'all', kind: 'all', items: [...shown.value] }]
    const pinned = shown.value.filter(cloud.isPinned)
    // With 2 pinned items among 7, this skips the first 2 and leaves the 5 to be grouped by date.
    const others = shown.value.slice(pinned.length) // pinned items come first
    const dated = groupByRecency(others, (item) => Date.parse(itemDate(item)), new Date(today.value))
    return pinned.length > 0 ? [{ key: 'pinned', kind: 'pinned', items: pinned }, ...dated] : dated
  })

  function clearFilters() {
    game.value = ALL
    experience.value = ALL
    search.value = ''
  }
  function resetFilters() {
    clearFilters()
    source.value = 'both'
  }

  // All cards move then anyway.
  watch([game, experience, search, source, sort], cloud.showLate, { flush: 'sync' })

  function switchTab(next: MediaTab) {
    cloud.showLate()
    content.section = 'media'
    // Set before the tab changes, so that the watcher above can't override the player's choice.
    isTabSettled = true
    tab.value = allowed.value.includes(next) ? next : 'clips'
    // Stores the tab that was really opened, which is "clips" if the wanted one isn't allowed.
    writeStored(TAB_KEY, tab.value)
    resetFilters()
    // Screenshots have no duration, so sorting by it would leave them in no useful order.
    if (tab.value === 'snips' && sort.value === 'duration') sort.value = 'newest'
  }

  // Runs when the player signs in or out. A player who signs out on "styles" lands on "clips", as
  // guests don't have that tab.
  watch(allowed, (next) => {
    if (!next.includes(tab.value) || !isWanted(tab.value)) switchTab('clips')
  })
  // A game whose last item has gone would otherwise leave an empty list with a filter that is no
  // longer offered.
  watch(games, (listedGames) => {
    if (!listedGames.some(({ key }) => key === game.value)) game.value = ALL
  })
  // Going back to all of several games empties the chips, which also clears the chosen experience.
  watch(experiences, (chips) => {
    if (!chips.some(({ key }) => key === experience.value)) experience.value = ALL
  })

  return {
    tab,
    /** The tab whose items are listed. Tabs without items of their own count as "clips". */
    listedTab,
    tabs,
    countOf,
    // Takes a value of unknown type and narrows it, so that the caller can pass it on as a tab.
    isAllowed: (name: unknown): name is MediaTab => allowed.value.some((each) => each === name),
    isShown: (name: MediaTab) => name === tab.value && content.section === 'media',
    game,
    experience,
    search,
    source,
    sort,
    items,
    total: computed(() => items.value.length),
    games,
    ofChosenGame,
    experiences,
    found,
    shown,
    selectable,
    groups,
    clearFilters,
    resetFilters,
    switchTab,
  }
}
export type LibraryView = ReturnType<typeof useLibraryView>
