import type { LocationQuery, LocationQueryRaw, LocationQueryValue } from 'vue-router'

/** The lists with their possible orders, of which the first is the default, and their filters. */
export const BROWSE_RULES = {
  posts: { sorts: ['TRENDING', 'RECENT', 'POPULAR'], hasScope: false, hasGames: true },
  players: { sorts: ['POPULAR', 'RECENT'], hasScope: true, hasGames: false },
  playlists: { sorts: ['POPULAR', 'RECENT'], hasScope: true, hasGames: true },
  reviews: { sorts: ['RECENT', 'POPULAR', 'LOWEST_RATED'], hasScope: true, hasGames: true },
} as const satisfies Record<string, { sorts: readonly string[]; hasScope: boolean; hasGames: boolean }>

export type BrowseTab = keyof typeof BROWSE_RULES
export const BROWSE_TABS = Object.keys(BROWSE_RULES) as readonly BrowseTab[]
export const SEARCH_TABS = ['top', 'posts', 'games', 'players', 'playlists', 'reviews'] as const
export type ExploreTab = BrowseTab | (typeof SEARCH_TABS)[number]

/** CONNECTIONS are players whom the viewer follows. In the list of players, they are those whom the viewer may know. */
export const SCOPES = ['EVERYONE', 'CONNECTIONS'] as const
type Scope = (typeof SCOPES)[number]
export const MAX_GAMES = 20

/** Everything that is chosen on the page. It is part of the address, so that players can share a link to the view. */
export interface ExploreState {
  readonly tab: ExploreTab
  readonly sort: string
  readonly scope: Scope
  /** The ids of the games by which the list is filtered. */
  readonly games: readonly string[]
  /** Empty if nothing is searched for. */
  readonly search: string
}

export const isBrowseTab = (tab: string): tab is BrowseTab => Object.hasOwn(BROWSE_RULES, tab)
const isSearchTab = (tab: string): tab is ExploreTab => (SEARCH_TABS as readonly string[]).includes(tab)

function firstText(value: LocationQueryValue | LocationQueryValue[] | undefined): string {
  const [first] = Array.isArray(value) ? value : [value]
  return typeof first === 'string' ? first : ''
}

const gamesIn = (list: string) => {
  const ids = list.split(',').map((id) => id.trim())
  return [...new Set(ids.filter(Boolean))].slice(0, MAX_GAMES)
}

export const exploreSearchState = (text: string, tab: ExploreTab = 'top'): ExploreState => ({
  tab,
  sort: isBrowseTab(tab) ? BROWSE_RULES[tab].sorts[0] : 'TRENDING',
  scope: 'EVERYONE',
  games: [],
  search: text.trim(),
})

/** Turns any address into a valid view. */
export function parseExploreQuery(query: LocationQuery): ExploreState {
  const [search, wanted] = [firstText(query['q']).trim(), firstText(query['tab'])]
  if (search) return exploreSearchState(search, isSearchTab(wanted) ? wanted : 'top')
  const tab = isBrowseTab(wanted) ? wanted : 'posts'
  const { sorts, hasScope, hasGames } = BROWSE_RULES[tab]
  return {
    tab,
    sort: sorts.find((sort) => sort === firstText(query['sort'])) ?? sorts[0],
    scope: hasScope && firstText(query['scope']) === 'CONNECTIONS' ? 'CONNECTIONS' : 'EVERYONE',
    games: hasGames ? gamesIn(firstText(query['games'])) : [],
    search: '',
  }
}

/** The shortest query for a view. Leaves out all defaults. */
export function toExploreQuery({ tab: shown, sort, scope, games, search }: ExploreState): LocationQueryRaw {
  const text = search.trim()
  if (text) return { ...(shown !== 'top' && { tab: shown }), q: text }
  const tab = isBrowseTab(shown) ? shown : 'posts'
  const { sorts, hasScope, hasGames } = BROWSE_RULES[tab]
  return {
    ...(tab !== 'posts' && { tab }),
    ...(sort !== sorts[0] && { sort }),
    ...(hasScope && scope !== 'EVERYONE' && { scope }),
    ...(hasGames && games.length > 0 && { games: games.join(',') }),
  }
}

export function switchExploreTab(state: ExploreState, tab: ExploreTab): ExploreState {
  if (state.search || !isBrowseTab(tab)) return exploreSearchState(state.search, tab)
  const { sorts, hasScope, hasGames } = BROWSE_RULES[tab]
  return {
    tab,
    sort: sorts[0],
    scope: hasScope ? state.scope : 'EVERYONE',
    games: hasGames ? state.games : [],
    search: '',
  }
}

export const exploreRoute = (state: ExploreState) => ({ name: 'explore', query: toExploreQuery(state) })
export const exploreSearchRoute = (text: string) => exploreRoute(exploreSearchState(text))

/** The page with all reviews of a game. */
export const gameReviewsRoute = (externalGameId: string | undefined) =>
  exploreRoute({ ...parseExploreQuery({ tab: 'reviews' }), games: externalGameId ? [externalGameId] : [] })
