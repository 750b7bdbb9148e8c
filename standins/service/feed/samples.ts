import { sampleActivityId } from '../activities/samples.ts'
import { findGame } from '../games/catalogue.ts'
import { idOf, sampleAccounts } from '../people/samples.ts'
import { samplePosts } from '../posts/samples.ts'
import { CATEGORIES, type FeedPreferences, type Pick } from './records.ts'

const gameIds = (...names: readonly string[]) => names.map((name) => findGame(name)?.externalGameId ?? '')
const numbered = (name: string, ...numbers: readonly number[]) => numbers.map((number) => `${name}-${number}`)

/** The recommended items of each kind. After the last one, they start again. */
const picked: Readonly<Record<Pick['itemType'], readonly string[]>> = {
  GAME: gameIds('Gloamwood', 'Orbital Debt', 'Hollow Reach', 'Longnight', 'Driftline 88', 'Emberwake', 'Pocket Derby'),
  PLAYLIST: numbered('playlist', 6, 3, 5, 4, 8, 7, 9),
  REVIEW: numbered('review', 3, 1, 8, 5, 2, 12, 6, 4, 15, 7, 20, 24),
  ARTICLE: numbered('article', 1, 4, 2, 5, 3, 6),
  PRICE_DEAL: gameIds('Saltmere', 'Emberwake', 'Driftline 88', 'Gloamwood'),
  ACTIVITY: [1, 6, 2, 4, 3, 5].map(sampleActivityId),
  STREAM: ['okto_9', 'Yukimi_雪見', 'IlseVanDoorn'].map(idOf),
}

/** The kinds of recommended items in their order: first one of each, later more of the popular kinds. */
const order: readonly Pick['itemType'][] = [
  ...(['REVIEW', 'GAME', 'STREAM', 'PLAYLIST', 'PRICE_DEAL', 'ACTIVITY', 'ARTICLE'] as const),
  ...(['GAME', 'REVIEW', 'PLAYLIST', 'REVIEW', 'GAME', 'ARTICLE', 'REVIEW', 'PRICE_DEAL', 'ACTIVITY'] as const),
]

/** Whether a recommendation follows this post: at first after every second post, later after every fourth. */
const isFollowed = (place: number) => (place < 16 ? place % 2 === 1 : place % 4 === 3)

export function samplePicks(now: number): Pick[] {
  const given = new Map<Pick['itemType'], number>()
  return samplePosts(now)
    .map(({ createdAt }) => createdAt)
    .toSorted()
    .toReversed()
    .filter((_, place) => isFollowed(place))
    .map((postedAt, index) => {
      const itemType = order[index % order.length] ?? 'GAME'
      const count = given.get(itemType) ?? 0
      given.set(itemType, count + 1)
      const itemId = picked[itemType][count % picked[itemType].length] ?? ''
      return { pickId: `pick-${index + 1}`, itemType, itemId, at: new Date(Date.parse(postedAt) - 1000).toISOString() }
    })
}

/** The sample players have chosen their topics. New players are asked. */
export const samplePreferences = (): FeedPreferences[] =>
  sampleAccounts().map(({ accountId }) => ({ userId: accountId.replace('email|', ''), categories: CATEGORIES }))
