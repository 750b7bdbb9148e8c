import type { Game } from '../games/game.ts'

/** A game that waits for a yes or a no. */
export interface SwipeCard {
  readonly externalGame?: Game | null
  /** Goes back to the service with the answer: "EXTERNAL" for a game of a shop. */
  readonly gameType: string
  /** The service is sure of this one. */
  readonly aiPicked?: boolean
}

export type SwipeAction = 'LIKE' | 'DISLIKE'

/** What is left of the day's swipes. */
export interface SwipeQuota {
  readonly used: number
  readonly remaining: number
  /** Empty until the service has told. */
  readonly resetsAt: string
}

export type SwipeResult =
  | { readonly ok: true }
  | { readonly ok: false; readonly reason: 'quota' | 'rate_limited' | 'error' }

export const cardId = ({ externalGame }: SwipeCard) => externalGame?.externalGameId ?? ''
