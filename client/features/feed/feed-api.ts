import { promiseTimeout } from '@vueuse/core'
import {
  api,
  authJsonConfig,
  httpStatusOf,
  isRateLimited,
  optionalAuthJsonConfig,
  path,
} from '../../core/service/http.ts'
import type { ReadResult } from '../../core/service/page.ts'
import { isDone, orNull, quietly, readResult } from '../../core/service/quiet.ts'
import type { Person } from '../../domain/people/person.ts'
import type { FeedItem } from './feed-item.ts'

const PAGE_SIZE = 24
const GUEST_GAP_MS = 300

export type FeedTab = 'FOR_YOU' | 'FOLLOWING'

export interface FeedPage {
  readonly items: readonly FeedItem[]
  /** Null at the end of the feed. */
  readonly nextCursor: string | null
  /** DEGRADED: only a part could be brought together. NEEDS_CONFIGURATION: the player has yet to choose categories. */
  readonly railState?: 'DEGRADED' | 'NEEDS_CONFIGURATION' | null
  /** Nothing new was left, so this page begins again from the top. */
  readonly restarted?: boolean
}

export interface StarterFeed {
  /** This player's feed still needs people in it. */
  readonly starter: boolean
  readonly creators: readonly { readonly user: Person }[]
}

interface FeedQuery {
  tab: FeedTab
  cursor?: string | undefined
  refresh?: boolean
}

let nextGuestSlot = 0

/** Guests share one allowance: their requests leave a little apart, whatever asks for them. */
async function guestFeedSlot() {
  const now = Date.now()
  const slot = Math.max(now, nextGuestSlot)
  nextGuestSlot = slot + GUEST_GAP_MS
  if (slot > now) await promiseTimeout(slot - now)
}

async function readGuestPage(cursor: string | undefined): Promise<FeedPage> {
  const read = async () => {
    await guestFeedSlot()
    return api.get<FeedPage>('/api/guest/feed', { ...optionalAuthJsonConfig(), query: { limit: PAGE_SIZE, cursor } })
  }
  try {
    return await read()
  } catch (error) {
    if (!isRateLimited(error)) throw error
    return read()
  }
}

export const useFeedApi = () => ({
  getFeed: ({ tab, cursor, refresh }: FeedQuery): Promise<ReadResult<FeedPage>> =>
    readResult(
      api.get('/api/feed', {
        ...authJsonConfig(),
        query: { limit: PAGE_SIZE, tab, cursor, refresh: refresh || undefined },
      }),
      'Error fetching feed:',
    ),
  getGuestFeed: (cursor?: string) => readResult(readGuestPage(cursor), 'Error fetching guest feed:'),
  getStarterFeed: () =>
    orNull(api.get<StarterFeed>('/api/feed/starter', optionalAuthJsonConfig()), 'Error fetching starter feed:'),
})

/** What players do with the games that the feed recommends. */
export const usePathlumeFeedApi = () => ({
  recordFeedClick: (userId: string, gameId: string, gameType: 'EXTERNAL', sessionId: string) =>
    isDone(
      api.post(path`/api/pathlume/feed/${userId}/click`, { gameId, gameType, sessionId }, authJsonConfig()),
      'Error recording feed click:',
    ),
  recordDismissal: (userId: string, gameId: string, gameType: 'EXTERNAL') =>
    isDone(
      api.post(path`/api/pathlume/feed/${userId}/dismiss`, { gameId, gameType }, authJsonConfig()),
      'Error recording dismissal:',
    ),
})

export interface FeedPreferences {
  readonly categories: readonly string[]
}

/** A choice that the service doesn't take is an answer, not a failure. */
function rejected(error: unknown) {
  if (httpStatusOf(error) !== 400) throw error
  return { status: 'rejected' as const }
}

export const useFeedPreferencesApi = () => ({
  updateFeedPreferences: (categories: readonly string[]): Promise<ReadResult<FeedPreferences, 'rejected' | 'error'>> =>
    quietly(
      api
        .patch<FeedPreferences>('/api/users/me/feed-preferences', { categories }, authJsonConfig())
        .then((data) => ({ status: 'ok' as const, data }), rejected),
      'Error saving feed preferences:',
      () => ({ status: 'error' }),
    ),
})
