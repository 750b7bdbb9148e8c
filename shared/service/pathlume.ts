import type { Game } from './games.ts'

/** A game that waits for a yes or a no. */
export interface SwipeCard {
  readonly externalGame?: Game | null
  /** Goes back to the service with the answer: "EXTERNAL" for a game of a shop. */
  readonly gameType: string
  /** The service is sure of this one. */
  readonly aiPicked?: boolean
}

export type SwipeAction = 'LIKE' | 'DISLIKE'

export interface SwipeChoice {
  readonly gameId: string
  readonly gameType: string
  readonly action: SwipeAction
}

/** What is left of the day's swipes. */
export interface SwipeQuota {
  readonly used: number
  readonly remaining: number
  /** Empty until the service has told. */
  readonly resetsAt: string
}

export type PoolStatus = 'NONE' | 'BUILDING' | 'READY' | 'PENDING_SIGNALS' | 'NO_INVENTORY'

export interface Recommendations {
  readonly items: readonly SwipeCard[]
  readonly quota?: SwipeQuota | null
  readonly poolStatus?: PoolStatus
  readonly poolSource?: string
  readonly recommendationsPending?: boolean
  readonly estimatedReadyAt?: string | null
}

export interface LikedSwipe {
  readonly swipeId: string
  readonly gameId: string
  readonly gameType: string
  readonly action: SwipeAction
  readonly createdAt: string
  readonly gameTitle: string | null
  readonly coverImageLink: string | null
  readonly storeLink: string | null
}

/** How far the service has learned what the player likes. */
export interface TasteProgress {
  readonly likes: number
  /** Likes that it takes. */
  readonly threshold: number
  /** What it found out, as a key of the texts. */
  readonly personality: string | null
}

/** A game that two friends both like. */
export interface CoopMatch {
  readonly gameId: string
  readonly gameType: string
  readonly matchedAt: string
  readonly game: SwipeCard
}

export interface CoopSwipeReceipt {
  /** Was counted before. */
  readonly duplicate?: boolean
  readonly matched?: boolean
  readonly matchedGameId?: string | null
}

export interface PathlumeCalls {
  'GET /api/pathlume/swipe/:userId': { query: { count?: number }; answer: Recommendations }
  'POST /api/pathlume/swipe/:userId': { body: SwipeChoice }
  'GET /api/pathlume/swipe/:userId/quota': { answer: SwipeQuota }
  'GET /api/pathlume/swipe/:userId/history': {
    query: { action?: SwipeAction; limit?: number }
    answer: { readonly items: readonly LikedSwipe[] }
  }
  'GET /api/pathlume/swipe/:userId/personality': { answer: TasteProgress }
  'GET /api/pathlume/coop/quota': { answer: SwipeQuota }
  'GET /api/pathlume/coop/:partnerId/deck': { answer: { readonly recommendations?: readonly SwipeCard[] | null } }
  'POST /api/pathlume/coop/:partnerId/swipe': { body: SwipeChoice; answer: CoopSwipeReceipt }
  'GET /api/pathlume/coop/:partnerId/matches': { query: { limit?: number }; answer: readonly CoopMatch[] }
  'DELETE /api/pathlume/coop/:partnerId/matches/:gameId': object
}
