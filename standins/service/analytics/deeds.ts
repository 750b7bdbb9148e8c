/*
 * Turns the records of posts, comments, follows, clips and style packs into one flat list of who
 * did what on which day. Each source is first reduced to pairs of user and time, grouped by
 * feature, and the pairs then become deeds. A deed counts once per record, so two posts by a
 * player on one day are two deeds.
 */
import type { Clips } from '../clips/clips.ts'
import type { Comments } from '../comments/comments.ts'
import type { Follows } from '../people/follows.ts'
import type { Posts } from '../posts/posts.ts'
import type { StylePacks } from '../style-packs/style-packs.ts'
import { dayOf } from './days.ts'
import type { RecordedFeature } from './feature-usage.ts'

export interface Deed {
  readonly feature: RecordedFeature
  readonly userId: string
  /**
   * The whole number that dayOf gives, so it can be compared with the other days in the
   * statistics.
   */
  readonly day: number
}

export interface DeedSources {
  posts: Posts
  comments: Comments
  follows: Follows
  clips: Clips
  stylePacks: StylePacks
}

/**
 * The time may be undefined, as for a style pack without versions; such a pair yields no deed.
 */
type Doer = readonly [userId: string, at: string | undefined]

/** All recorded actions of players. */
export function deedsIn({ posts, comments, follows, clips, stylePacks }: DeedSources): Deed[] {
  // The Record type demands an entry for every recorded feature, so a new one does not compile
  // until its source is added here.
  const recorded: Readonly<Record<RecordedFeature, readonly Doer[]>> = {
    POSTS: posts.forFigures().map(({ authorId, createdAt }) => [authorId, createdAt]),
    COMMENTS: comments.forFigures().map(({ authorId, createdAt }) => [authorId, createdAt]),
    FOLLOWS: follows.forFigures().map(({ followerId, since }) => [followerId, since]),
    CLOUD_SAVES: clips.forFigures().map(({ ownerId, createdAt }) => [ownerId, createdAt]),
    STYLE_PACKS: stylePacks.forFigures().map(({ ownerId, versions: [first] }) => [ownerId, first?.createdAt]),
    // Reactions have no time of their own, so they count on the day of the post.
    REACTIONS: posts
      .forFigures()
      .flatMap(({ reactions, createdAt }) => Object.keys(reactions).map((userId): Doer => [userId, createdAt])),
  }
  // Object.entries widens the keys to plain strings, which is why the feature needs a cast.
  return Object.entries(recorded).flatMap(([feature, doers]) =>
    doers.flatMap(([userId, at]) => (at ? [{ feature: feature as RecordedFeature, userId, day: dayOf(at) }] : [])),
  )
}
