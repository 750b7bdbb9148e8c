/*
 * Wraps the service's calls for the feed, for recommended games and for feed preferences. Reads
 * state in `needs` which fields an answer must have, and a helper turns failures into a value, so
 * callers check a result instead of catching. Guests have their own path: their requests wait for
 * a slot and are tried once more after a rate limit.
 */
import { promiseTimeout } from '@vueuse/core'
import type { FeedCategory, FeedPage, FeedPreferences, FeedTab } from '../../../shared/service/feed.ts'
import { ask } from '../../core/service/ask.ts'
import { httpStatusOf, isRateLimited } from '../../core/service/http.ts'
import type { ReadResult } from '../../core/service/page.ts'
import { isDone, orNull, quietly, readResult } from '../../core/service/quiet.ts'
import { GAME, PERSON, PLAYLIST, POST, REVIEW } from '../../core/service/record-needs.ts'

export type { FeedPage, FeedTab, StarterFeed } from '../../../shared/service/feed.ts'

const PAGE_SIZE = 24
const GUEST_GAP_MS = 300

/** The fields that an item must have. */
const ITEM = {
  itemType: '',
  itemId: '',
  post: { nothingOr: POST },
  playlist: { nothingOr: PLAYLIST },
  review: { nothingOr: REVIEW },
  externalGame: { nothingOr: GAME },
  article: { nothingOr: { id: '', slug: '', title: '' } },
  activity: { nothingOr: { id: '', title: '', host: PERSON } },
  stream: { nothingOr: { twitchLogin: '', streamer: PERSON } },
} as const
const PAGE = { items: [ITEM] } as const

interface FeedQuery {
  tab: FeedTab
  cursor?: string | undefined
  refresh?: boolean
}

/**
 * Shared by all guest requests in this module, so that parallel ones queue too. A time in
 * milliseconds; 0 means that the first request needn't wait.
 */
let nextGuestSlot = 0

/** Spaces out the requests of guests, because the service limits them. */
async function guestFeedSlot() {
  const now = Date.now()
  const slot = Math.max(now, nextGuestSlot)
  // Set before the wait, so that calls made meanwhile get later slots. Three calls at 1000 ms get
  // 1000, 1300 and 1600 and wait 0, 300 and 600 ms.
  nextGuestSlot = slot + GUEST_GAP_MS
  if (slot > now) await promiseTimeout(slot - now)
}

async function readGuestPage(cursor: string | undefined): Promise<FeedPage> {
  const read = async () => {
    await guestFeedSlot()
    return ask('GET /api/guest/feed', { query: { limit: PAGE_SIZE, cursor } }, { needs: PAGE })
  }
  try {
    return await read()
  } catch (error) {
    if (!isRateLimited(error)) throw error
    // Only one more try, which takes a new slot of its own. If it fails as well, the error goes to
    // `readResult`.
    return read()
  }
}

/** These calls never reject: the starter feed is null if it can't be loaded, the others return a status. */
export const useFeedApi = () => ({
  getFeed: ({ tab, cursor, refresh }: FeedQuery) =>
    readResult(
      ask(
        'GET /api/feed',
        { query: { limit: PAGE_SIZE, tab, cursor, refresh: refresh || undefined } },
        { needs: PAGE },
      ),
      'Error fetching feed:',
    ),
  getGuestFeed: (cursor?: string) => readResult(readGuestPage(cursor), 'Error fetching guest feed:'),
  getStarterFeed: () =>
    orNull(
      ask('GET /api/feed/starter', {}, { needs: { creators: [{ user: PERSON }] } }),
      'Error fetching starter feed:',
    ),
})

/** Records what players do with recommended games. Never rejects: returns false if it wasn't recorded. */
export const usePathlumeFeedApi = () => ({
  recordFeedClick: (userId: string, gameId: string, gameType: 'EXTERNAL', sessionId: string) =>
    isDone(
      ask('POST /api/pathlume/feed/:userId/click', { userId, body: { gameId, gameType, sessionId } }),
      'Error recording feed click:',
    ),
  recordDismissal: (userId: string, gameId: string, gameType: 'EXTERNAL') =>
    isDone(
      ask('POST /api/pathlume/feed/:userId/dismiss', { userId, body: { gameId, gameType } }),
      'Error recording dismissal:',
    ),
})

/** Turns a refusal of the player's choice into a result. All other errors are thrown again. */
function rejected(error: unknown) {
  // Throwing again leaves the error to `quietly`, so the result becomes `error` instead of
  // `rejected`.
  if (httpStatusOf(error) !== 400) throw error
  return { status: 'rejected' as const }
}

export const useFeedPreferencesApi = () => ({
  // `rejected` is the second argument of `then`, so it sees failures of the request. The result is
  // `ok`, `rejected` for a 400, or `error` for the rest, which lets the caller tell a refused
  // choice from a failed save.
  updateFeedPreferences: (
    categories: readonly FeedCategory[],
  ): Promise<ReadResult<FeedPreferences, 'rejected' | 'error'>> =>
    quietly(
      ask('PATCH /api/users/me/feed-preferences', { body: { categories } }, { needs: { categories: [] } }).then(
        (data) => ({ status: 'ok' as const, data }),
        rejected,
      ),
      'Error saving feed preferences:',
      () => ({ status: 'error' }),
    ),
})
