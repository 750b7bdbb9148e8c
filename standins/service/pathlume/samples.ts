/*
 * Turns the sample follows into LIKE swipes, one set for each direction of a friendship, over
 * games that have a picture and pass the draw.
 */
import { chance } from '../data/sample-random.ts'
import { games } from '../games/catalogue.ts'
import { sampleFollows } from '../people/samples.ts'
import type { Swipe } from './records.ts'

const HOUR_MS = 3_600_000
const LIKED_SHARE = 0.45

/** Friends have chosen games before. So there are some matches, and games that need one more like. */
export function sampleSwipes(now: number): Swipe[] {
  // A row with a request id is still open, so it can't make two players friends here.
  const follows = sampleFollows().filter(({ requestId }) => !requestId)
  const isFollowing = (one: string, other: string) =>
    follows.some(({ followerId, followedId }) => followerId === one && followedId === other)
  // Both directions pass, so a game liked in both sets is a match.
  return follows
    .filter(({ followerId, followedId }) => isFollowing(followedId, followerId))
    .flatMap(({ followerId: userId, followedId: partnerId }) =>
      games
        .filter(({ name, picture }) => picture && chance(userId, 'with', partnerId, name) < LIKED_SHARE)
        .map(({ externalGameId: gameId }, index) => ({
          userId,
          partnerId,
          gameId,
          action: 'LIKE' as const,
          at: new Date(now - (30 + index * 7) * HOUR_MS).toISOString(),
        })),
    )
}
