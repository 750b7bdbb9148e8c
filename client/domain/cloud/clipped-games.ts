import { isRealGameName, normalizeGameName } from '../games/game-names.ts'
import type { ClippedGame, Game } from '../games/game.ts'
import { useGamesApi } from '../games/games-api.ts'
import { type GameCount, useCloudClipApi } from './cloud-clip-api.ts'

const MAX_GAMES = 8
const HITS_A_NAME = 5

/** The most clipped of these, as the catalogue knows them; those that it doesn't know are left out. */
export async function matchClippedGames(
  counts: readonly GameCount[],
  search: (name: string) => Promise<readonly Game[]>,
): Promise<readonly ClippedGame[]> {
  const mostClipped = counts
    .filter(({ name, count }) => isRealGameName(name) && count > 0)
    .toSorted((a, b) => b.count - a.count)
    .slice(0, MAX_GAMES)
  const matches = await Promise.all(
    mostClipped.map(async ({ name, count }) => {
      const games = await search(name).catch(() => [])
      const game = games.find((each) => normalizeGameName(each.name) === normalizeGameName(name))
      return game && { game, clipCount: count }
    }),
  )
  // Two spellings may lead to one game.
  const byId = new Map<string, ClippedGame>()
  for (const match of matches) {
    if (match && !byId.has(match.game.externalGameId)) byId.set(match.game.externalGameId, match)
  }
  return [...byId.values()]
}

/** The games of which the player's cloud holds the most clips. */
export async function loadClippedGames(): Promise<readonly ClippedGame[]> {
  const counts = (await useCloudClipApi().libraryGames()) ?? []
  return matchClippedGames(counts, (name) => useGamesApi().searchGamesUnified(name, 0, HITS_A_NAME))
}
