import { isRecord } from '../../../shared/is-record.ts'
import { api, authJsonConfig, failureText, HttpError, httpStatusOf, path } from '../../core/service/http.ts'
import type { ReadResult } from '../../core/service/page.ts'
import { isGone } from '../../core/service/quiet.ts'
import type { SwipeAction, SwipeCard, SwipeQuota } from './swipe-card.ts'

export type PoolStatus = 'NONE' | 'BUILDING' | 'READY' | 'PENDING_SIGNALS' | 'NO_INVENTORY'

export interface Recommendations {
  readonly items?: readonly SwipeCard[]
  readonly quota?: SwipeQuota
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

export interface SwipeReceipt {
  /** Was counted before. */
  readonly duplicate?: boolean
}

interface CoopSwipeReceipt extends SwipeReceipt {
  readonly matched?: boolean
  readonly matchedGameId?: string | null
}

interface SwipeChoice {
  readonly gameId: string
  readonly gameType: string
  readonly action: SwipeAction
}

export type Refusal = 'unauthorized' | 'forbidden' | 'rate_limited' | 'error'
/** What the service says once the day's swipes are used up. */
interface UsedUp {
  readonly status: 'quota_exceeded'
  readonly data: { readonly remaining: number; readonly resetsAt?: string }
}
export type SwipeAnswer<Data> = ReadResult<Data, Refusal> | UsedUp

const REFUSALS: Readonly<Record<number, Refusal>> = { 401: 'unauthorized', 403: 'forbidden', 429: 'rate_limited' }

/** Refusals that screens know how to tell are no failures, and not logged. */
async function answerOf<Data>(call: Promise<Data>, failure: string): Promise<ReadResult<Data, Refusal>> {
  try {
    return { status: 'ok', data: await call }
  } catch (error) {
    const refusal = REFUSALS[httpStatusOf(error) ?? 0]
    if (!refusal) console.error(failure, failureText(error))
    return { status: refusal ?? 'error' }
  }
}

function usedUp(error: unknown): UsedUp | undefined {
  const body = error instanceof HttpError && error.status === 429 ? error.data : undefined
  if (!isRecord(body) || body['error'] !== 'QUOTA_EXCEEDED') return undefined
  const { remaining, resetsAt } = body
  return {
    status: 'quota_exceeded',
    data: { remaining: Number(remaining) || 0, ...(typeof resetsAt === 'string' && { resetsAt }) },
  }
}

async function swipeAnswerOf<Data>(call: Promise<Data>, failure: string): Promise<SwipeAnswer<Data>> {
  let refusal: UsedUp | undefined
  const answer = await answerOf(
    call.catch((error: unknown) => {
      refusal = usedUp(error)
      throw error
    }),
    failure,
  )
  return refusal ?? answer
}

const deckOf = (userId: string) => path`/api/pathlume/swipe/${userId}`

/** The player's own deck. */
export const useSwipeApi = () => ({
  getSwipeRecommendations: (userId: string, count = 20) =>
    answerOf(
      api.get<Recommendations>(deckOf(userId), { ...authJsonConfig(), query: { count } }),
      'Error fetching swipe recommendations:',
    ),
  recordSwipe: (userId: string, swipe: SwipeChoice) =>
    swipeAnswerOf(api.post<null>(deckOf(userId), swipe, authJsonConfig()), 'Error recording swipe:'),
  getSwipeHistory: (userId: string, action: SwipeAction = 'LIKE', limit = 10) =>
    answerOf(
      api.get<{ readonly items?: readonly LikedSwipe[] }>(`${deckOf(userId)}/history`, {
        ...authJsonConfig(),
        query: { action, limit },
      }),
      'Error fetching swipe history:',
    ),
  getSwipePersonality: (userId: string) =>
    answerOf(
      api.get<TasteProgress>(`${deckOf(userId)}/personality`, authJsonConfig()),
      'Error fetching swipe personality:',
    ),
})

const coop = (partnerId: string) => path`/api/pathlume/coop/${partnerId}`

/** The deck that a player shares with a friend. */
export const useCoopApi = () => ({
  getCoOpDeck: (partnerId: string) =>
    answerOf(
      api.get<{ readonly recommendations?: readonly SwipeCard[] }>(`${coop(partnerId)}/deck`, authJsonConfig()),
      'Error fetching co-op deck:',
    ),
  getCoOpQuota: () =>
    answerOf(api.get<SwipeQuota>('/api/pathlume/coop/quota', authJsonConfig()), 'Error fetching co-op quota:'),
  recordCoOpSwipe: (partnerId: string, swipe: SwipeChoice) =>
    swipeAnswerOf(
      api.post<CoopSwipeReceipt>(`${coop(partnerId)}/swipe`, swipe, authJsonConfig()),
      'Error recording co-op swipe:',
    ),
  getCoOpMatches: (partnerId: string, limit = 50) =>
    answerOf(
      api.get<readonly CoopMatch[]>(`${coop(partnerId)}/matches`, { ...authJsonConfig(), query: { limit } }),
      'Error fetching co-op matches:',
    ),
  removeCoOpMatch: (partnerId: string, gameId: string) =>
    isGone(api.delete(coop(partnerId) + path`/matches/${gameId}`, authJsonConfig()), 'Error removing co-op match:'),
})
