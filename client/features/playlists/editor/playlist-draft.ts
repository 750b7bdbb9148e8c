import { isStandaloneSource } from '../../../domain/games/game-sources.ts'
import type { Game, GameListing } from '../../../domain/games/game.ts'
import type { FullPlaylist } from '../../../domain/playlists/playlist.ts'

/** The content of a playlist as the player wants it. */
export interface PlaylistDraft {
  readonly title: string
  readonly description: string
  readonly isPrivate: boolean
  /** In their order, each with the shop that the player has chosen. */
  readonly games: readonly Game[]
}

export const MAX_TITLE = 100
export const MAX_DESCRIPTION = 500

export const emptyDraft: PlaylistDraft = { title: '', description: '', isPrivate: false, games: [] }

export const draftOf = ({ title, description, private: isPrivate, items }: FullPlaylist): PlaylistDraft => ({
  title,
  description: description ?? '',
  isPrivate,
  games: items.flatMap(({ externalGame, title: name }) =>
    externalGame ? { ...externalGame, name: name || externalGame.name } : [],
  ),
})

/** The facts about a game that differ between shops. */
const shopFactsOf = ({ externalGameId, storeId, storeLink, priceInCents, priceCurrency }: Game | GameListing) => ({
  externalGameId,
  storeId: storeId ?? null,
  storeLink: storeLink ?? null,
  priceInCents: priceInCents ?? null,
  priceCurrency: priceCurrency ?? null,
})

/** The game's versions in all shops, the chosen one first. */
function listingsOf(game: Game): readonly GameListing[] {
  const { source, platforms = [] } = game
  const own: GameListing[] = source ? [{ ...shopFactsOf(game), source }] : []
  const byId = new Map<string, GameListing>()
  for (const listing of [...own, ...platforms]) {
    if (!byId.has(listing.externalGameId)) byId.set(listing.externalGameId, listing)
  }
  return [...byId.values()]
}

const idsOf = (game: Game) => [game.externalGameId, ...(game.platforms ?? []).map((each) => each.externalGameId)]

/** The position of a game in the list, whatever its shop; -1 if it isn't there. */
export function placeOf(game: Game, games: readonly Game[]): number {
  const ids = new Set(idsOf(game))
  return games.findIndex((each) => idsOf(each).some((id) => ids.has(id)))
}

/** Removes the game, or adds it at the end. Undefined if the list is full. */
export function toggleGame(games: readonly Game[], game: Game, limit: number): readonly Game[] | undefined {
  const place = placeOf(game, games)
  if (place >= 0) return games.toSpliced(place, 1)
  return games.length < limit ? [...games, game] : undefined
}

/**
 * The shops from which the player can choose, the current one first. Leaves out versions that are in the list already.
 */
export function shopsFor(game: Game, isTaken: (externalGameId: string) => boolean): readonly GameListing[] {
  if (!game.source) return []
  const bySource = new Map<string, GameListing>()
  for (const listing of listingsOf(game)) {
    const { externalGameId, source, storeLink } = listing
    const isSold = !isStandaloneSource(source) && Boolean(storeLink) && !isTaken(externalGameId)
    if ((isSold || externalGameId === game.externalGameId) && !bySource.has(source)) bySource.set(source, listing)
  }
  return [...bySource.values()]
}

export const inShop = (game: Game, listing: GameListing): Game => ({
  ...game,
  ...shopFactsOf(listing),
  source: listing.source,
  platforms: listingsOf(game),
})

/** A key for each row, which stays the same when its game changes to another shop. */
export function rowKeysOf(games: readonly Game[]): readonly string[] {
  const seen = new Map<string, number>()
  return games.map((game) => {
    const [key = ''] = idsOf(game).toSorted()
    const earlier = seen.get(key) ?? 0
    seen.set(key, earlier + 1)
    return earlier > 0 ? `${key}#${earlier}` : key
  })
}

export const hasSameGames = (one: readonly Game[], other: readonly Game[]) =>
  one.length === other.length &&
  one.every(({ externalGameId }, index) => externalGameId === other[index]?.externalGameId)

export const hasSameWords = (one: PlaylistDraft, other: PlaylistDraft) =>
  one.title.trim() === other.title.trim() &&
  one.description.trim() === other.description.trim() &&
  one.isPrivate === other.isPrivate

const isIn = (games: readonly Game[], game: Game) => placeOf(game, games) >= 0

/** Merges the player's list of games with what another window has added, removed or switched to another shop since. */
function rebaseGames(games: readonly Game[], before: readonly Game[], now: readonly Game[]): readonly Game[] {
  const inTheirShop = (game: Game) => {
    const isLeftAlone = before[placeOf(game, before)]?.externalGameId === game.externalGameId
    return (isLeftAlone && now[placeOf(game, now)]) || game
  }
  return [
    ...games.filter((game) => isIn(now, game) || !isIn(before, game)).map(inTheirShop),
    ...now.filter((game) => !isIn(before, game) && !isIn(games, game)),
  ]
}

/** Applies the player's changes to the stored playlist, which another window may have changed since. */
export function rebase(draft: PlaylistDraft, before: PlaylistDraft, now: PlaylistDraft): PlaylistDraft {
  return {
    title: draft.title === before.title ? now.title : draft.title,
    description: draft.description === before.description ? now.description : draft.description,
    isPrivate: draft.isPrivate === before.isPrivate ? now.isPrivate : draft.isPrivate,
    games: hasSameGames(draft.games, before.games) ? now.games : rebaseGames(draft.games, before.games, now.games),
  }
}
