import type { Game } from '../../../../domain/games/game.ts'

/** The game's entry on Steam; undefined if Steam doesn't sell it. */
export function steamListing(game: Game): Game | undefined {
  if (game.source === 'STEAM') return game
  const listing = game.platforms?.find(({ source }) => source === 'STEAM')
  if (!listing) return undefined
  return { ...game, ...listing, storeId: listing.storeId ?? game.storeId ?? null }
}
