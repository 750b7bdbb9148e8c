/*
 * Names how a swipe can end and gives a card its id, which is empty without a game.
 */
import type { SwipeCard } from '../../../shared/service/pathlume.ts'

export type { SwipeAction, SwipeCard, SwipeQuota } from '../../../shared/service/pathlume.ts'

export type SwipeResult =
  | { readonly ok: true }
  | { readonly ok: false; readonly reason: 'quota' | 'rate_limited' | 'error' }

export const cardId = ({ externalGame }: SwipeCard) => externalGame?.externalGameId ?? ''
