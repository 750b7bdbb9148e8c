import type { PageQuery } from './pages.ts'
import type { Experience } from './posts.ts'

/** A game as one shop sells it. */
export interface GameListing {
  readonly externalGameId: string
  /** The shop, such as "STEAM", or "STANDALONE" for a game that none sells. */
  readonly source: string
  /** The shop's own name for it: on Steam, the number of the app. */
  readonly storeId?: string | null
  readonly storeLink?: string | null
  readonly free?: boolean
  readonly priceInCents?: number | null
  readonly priceCurrency?: string | null
}

/** A game of the service's catalogue. The service always names it; what else it tells depends on who asks. */
export interface Game extends Partial<GameListing> {
  readonly externalGameId: string
  readonly name: string
  /** Wide, as its shop shows it. */
  readonly storeImageUrl?: string | null
  /** Someone has checked that picture: it may be shown large. */
  readonly imageValidated?: boolean
  /** Square. */
  readonly iconUrl?: string | null
  /** The game in each shop that sells it. */
  readonly platforms?: readonly GameListing[]
  /** It has a page of its own. */
  readonly pathlumeEligible?: boolean
  readonly description?: string | null
  readonly trailerVideoUrl?: string | null
  readonly trailerSource?: string | null
  /** From 0 to 100. */
  readonly aggregatedRating?: number | null
  /** These three are words between commas. */
  readonly kestovaTags?: string | null
  readonly themes?: string | null
  readonly genres?: string | null
  readonly developer?: string | null
  readonly publisher?: string | null
  readonly releaseDate?: string | null
}

/** What a search finds: not every hit holds a game. */
export interface GameHit {
  readonly externalGame?: Game | null
}

/** What is known of one name, if anything is; `iconPending` while its icon is still being made. */
export type GameMatch =
  | (Partial<Pick<Game, 'externalGameId' | 'name' | 'storeImageUrl' | 'iconUrl'>> & { readonly iconPending?: boolean })
  | null

/** The game of a post. */
export interface PostGame {
  readonly gameTitle?: string | null
  readonly gameIconLink?: string | null
  readonly gameCoverImageLink?: string | null
  readonly hashtag?: string | null
  readonly externalGameId?: string | null
  /** The game has a page of its own. */
  readonly pathlumeEligible?: boolean
}

export interface PriceRequest {
  /** The caller's own; the answer stands under it. */
  readonly key: string
  readonly title: string
  /** In whole units of its currency, as all amounts of the price service. */
  readonly originalPrice?: number
  readonly steamAppId?: number
}

export interface PriceDeal {
  readonly url: string
  /** As the shop calls the game. */
  readonly gameTitle: string
  readonly price: number
  readonly currency: string
  readonly regularPrice: number | null
  /** In percent. */
  readonly cut: number | null
  readonly historicalLow: boolean
  readonly expiry: string | null
  readonly shopId: number | null
  readonly shopName: string | null
}

/** Several games for one price. */
export interface GameBundle {
  readonly url: string
  readonly title: string
  readonly pageName?: string | null
  readonly price: number | null
  readonly currency: string | null
  readonly expiry: string | null
}

interface SourceQuery {
  /** A shop, such as "STEAM". */
  readonly source?: string | undefined
}

export interface GameCalls {
  'GET /api/games/external/:externalGameId': { answer: Game }
  'GET /api/games/external': { query: PageQuery & SourceQuery; answer: readonly Game[] }
  'GET /api/games/external/search': { query: SourceQuery & { query: string }; answer: readonly Game[] }
  'GET /api/games/search/unified': { query: PageQuery & { query: string }; answer: readonly GameHit[] }
  /** The game of this number on Steam. */
  'GET /api/games/external/steam/:appId': { answer: Game }
  /** Answers by name; names that nobody knows are left out, unless an icon is made for them. */
  'POST /api/games/external/search/batch': {
    query: { unmatchedIcons?: true | undefined }
    body: readonly string[]
    answer: Readonly<Record<string, GameMatch>>
  }
  /** Offers the icon of a game's program, for games that have none. Answers what became of it. */
  'POST /api/games/process-icons': {
    form: { file: File; gameName: string; executable: string }
    answer: { readonly outcome: string }
  }
  'POST /api/ugc/roblox/:experienceId': { answer: Experience }
  /** Answers by the keys of the request. */
  'POST /api/price/batch': {
    body: { readonly games: readonly PriceRequest[] }
    answer: Readonly<Record<string, readonly PriceDeal[]>>
  }
  'POST /api/price/bundles': { body: Pick<PriceRequest, 'title' | 'steamAppId'>; answer: readonly GameBundle[] }
}
