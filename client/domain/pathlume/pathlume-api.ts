/*
 * Wraps the swipe and co-op endpoints so that callers get a status to branch on instead of an
 * exception. `answerOf` turns a settled request into its data or a refusal, and `swipeAnswerOf`
 * adds the case of a used-up quota, which needs the body of the error as well as its status. The
 * two API objects at the end choose the path, the defaults and the needed fields of each call.
 */
import { isRecord } from '../../../shared/is-record.ts'
import type { SwipeAction, SwipeChoice } from '../../../shared/service/pathlume.ts'
import { ask } from '../../core/service/ask.ts'
import { failureText, HttpError, httpStatusOf } from '../../core/service/http.ts'
import type { ReadResult } from '../../core/service/page.ts'
import { isGone } from '../../core/service/quiet.ts'
import { GAME } from '../../core/service/record-needs.ts'

export type {
  CoopMatch,
  LikedSwipe,
  PoolStatus,
  Recommendations,
  TasteProgress,
} from '../../../shared/service/pathlume.ts'

export type Refusal = 'unauthorized' | 'forbidden' | 'rate_limited' | 'error'
/** What the service says once the day's swipes are used up. */
interface UsedUp {
  readonly status: 'quota_exceeded'
  readonly data: { readonly remaining: number; readonly resetsAt?: string }
}
export type SwipeAnswer<Data> = ReadResult<Data, Refusal> | UsedUp

/**
 * Any other status becomes 'error' in `answerOf` and is logged there. A status added here is no
 * longer logged, and needs a matching member in `Refusal`.
 */
const REFUSALS: Readonly<Record<number, Refusal>> = { 401: 'unauthorized', 403: 'forbidden', 429: 'rate_limited' }

/** Refusals that screens know how to tell are no failures, and not logged. */
async function answerOf<Data>(call: Promise<Data>, failure: string): Promise<ReadResult<Data, Refusal>> {
  try {
    return { status: 'ok', data: await call }
  } catch (error) {
    // An error without an HTTP status, such as a lost connection, looks up 0, which has no entry,
    // and so counts as 'error'.
    const refusal = REFUSALS[httpStatusOf(error) ?? 0]
    if (!refusal) console.error(failure, failureText(error))
    return { status: refusal ?? 'error' }
  }
}

function usedUp(error: unknown): UsedUp | undefined {
  // A 429 has two meanings, told apart by its body: with QUOTA_EXCEEDED the day is used up, and
  // without it the player was merely too fast, which stays 'rate_limited'.
  const body = error instanceof HttpError && error.status === 429 ? error.data : undefined
  if (!isRecord(body) || body['error'] !== 'QUOTA_EXCEEDED') return undefined
  const { remaining, resetsAt } = body
  // A `remaining` that is missing or no number becomes 0, while '3' becomes 3. `resetsAt` is left
  // out altogether unless it is a string, so callers can test for its presence.
  return {
    status: 'quota_exceeded',
    data: { remaining: Number(remaining) || 0, ...(typeof resetsAt === 'string' && { resetsAt }) },
  }
}

async function swipeAnswerOf<Data>(call: Promise<Data>, failure: string): Promise<SwipeAnswer<Data>> {
  let refusal: UsedUp | undefined
  const answer = await answerOf(
    call.catch((error: unknown) => {
      // The error is looked at in passing and thrown on, so that `answerOf` still sorts and logs
      // it. `answerOf` cannot report the quota itself, since it passes on no data with a refusal.
      refusal = usedUp(error)
      throw error
    }),
    failure,
  )
  // A used-up quota is also a 429, so `answer` says 'rate_limited' at this point. The more exact
  // refusal has to win.
  return refusal ?? answer
}

const CARD = { externalGame: { nothingOr: GAME } } as const
const QUOTA = { used: 0, remaining: 0 } as const

/** The player's own deck. Each call answers how it went. */
export const useSwipeApi = () => ({
  getSwipeRecommendations: (userId: string, count = 20) =>
    answerOf(
      ask(
        'GET /api/pathlume/swipe/:userId',
        { userId, query: { count } },
        { needs: { items: [CARD], quota: { nothingOr: QUOTA } } },
      ),
      'Error fetching swipe recommendations:',
    ),
  // The body of the answer is discarded, so 'ok' comes with undefined as its data. The co-op swipe
  // below keeps its body, because the co-op store reads the match from it.
  recordSwipe: (userId: string, swipe: SwipeChoice) =>
    swipeAnswerOf(
      ask('POST /api/pathlume/swipe/:userId', { userId, body: swipe }).then(() => undefined),
      'Error recording swipe:',
    ),
  getSwipeHistory: (userId: string, action: SwipeAction = 'LIKE', limit = 10) =>
    answerOf(
      ask(
        'GET /api/pathlume/swipe/:userId/history',
        { userId, query: { action, limit } },
        { needs: { items: [{ swipeId: '' }] } },
      ),
      'Error fetching swipe history:',
    ),
  getSwipePersonality: (userId: string) =>
    answerOf(
      ask('GET /api/pathlume/swipe/:userId/personality', { userId }, { needs: { likes: 0, threshold: 0 } }),
      'Error fetching swipe personality:',
    ),
})

/** The deck that a player shares with a friend. Each call answers how it went. */
export const useCoopApi = () => ({
  getCoOpDeck: (partnerId: string) =>
    answerOf(
      ask(
        'GET /api/pathlume/coop/:partnerId/deck',
        { partnerId },
        { needs: { recommendations: { nothingOr: [CARD] } } },
      ),
      'Error fetching co-op deck:',
    ),
  getCoOpQuota: () =>
    answerOf(ask('GET /api/pathlume/coop/quota', {}, { needs: QUOTA }), 'Error fetching co-op quota:'),
  recordCoOpSwipe: (partnerId: string, swipe: SwipeChoice) =>
    swipeAnswerOf(
      ask('POST /api/pathlume/coop/:partnerId/swipe', { partnerId, body: swipe }, { needs: {} }),
      'Error recording co-op swipe:',
    ),
  getCoOpMatches: (partnerId: string, limit = 50) =>
    answerOf(
      ask(
        'GET /api/pathlume/coop/:partnerId/matches',
        { partnerId, query: { limit } },
        { needs: [{ gameId: '', game: CARD }] },
      ),
      'Error fetching co-op matches:',
    ),
  // The result is no status object like those above: the co-op store takes a falsy one as a failed
  // removal and reads the matches again.
  removeCoOpMatch: (partnerId: string, gameId: string) =>
    isGone(
      () => ask('DELETE /api/pathlume/coop/:partnerId/matches/:gameId', { partnerId, gameId }),
      'Error removing co-op match:',
    ),
})
