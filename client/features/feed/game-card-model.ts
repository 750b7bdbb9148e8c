import { gameSourceLabel } from '../../domain/games/game-sources.ts'
import type { GameDetails } from '../../domain/games/game-details.ts'
import { appTranslate, currentLocale } from '../../i18n/index.ts'

/** A recommended game as its card shows it. */
export interface GameCardModel {
  readonly gameId: string
  readonly gameTitle: string
  readonly shortDescription: string | null
  readonly coverImageLink: string | null
  readonly price: string | null
  readonly trailerVideoUrl: string | null
  readonly trailerSource: string | null
  /** From 0 to 5. */
  readonly averageRating: number | null
  readonly gameTags: readonly string[]
  readonly themes: readonly string[]
  readonly gamePlatforms: readonly string[]
}

/** In the player's language; a currency that nobody knows gives no price. */
export function formatGamePrice({ free, priceInCents, priceCurrency }: GameDetails): string | null {
  if (free) return appTranslate('pages.games.discover.free')
  if (priceInCents === null || priceInCents === undefined) return null
  try {
    return new Intl.NumberFormat(currentLocale(), { style: 'currency', currency: priceCurrency ?? 'USD' }).format(
      priceInCents / 100,
    )
  } catch {
    return null
  }
}

const words = (text: string | null) => (text ?? '').split(',').flatMap((word) => word.trim() || [])

export function toGameCardModel(game: GameDetails): GameCardModel {
  const gameTags = words(game.kestovaTags)
  const known = new Set(gameTags.map((tag) => tag.toLowerCase()))
  return {
    gameId: game.externalGameId,
    gameTitle: game.name,
    shortDescription: game.description,
    coverImageLink: game.storeImageUrl,
    price: formatGamePrice(game),
    trailerVideoUrl: game.trailerVideoUrl,
    trailerSource: game.trailerSource,
    averageRating: typeof game.aggregatedRating === 'number' ? game.aggregatedRating / 20 : null,
    gameTags,
    themes: words(game.themes).filter((theme) => !known.has(theme.toLowerCase())),
    gamePlatforms: [gameSourceLabel(game.source)],
  }
}
