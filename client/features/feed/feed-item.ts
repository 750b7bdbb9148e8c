import type { Activity } from '../../domain/activities/activity.ts'
import type { Game } from '../../domain/games/game.ts'
import type { Person } from '../../domain/people/person.ts'
import type { Playlist } from '../../domain/playlists/playlist.ts'
import type { Post } from '../../domain/posts/post.ts'
import type { ReviewItem } from '../../domain/reviews/rating.ts'

export interface FeedArticle {
  readonly id: string
  readonly slug: string
  readonly title: string
  readonly coverImageLink: string | null
  readonly authorName: string | null
  readonly readMinutes: number
}

export type FeedActivity = Pick<
  Activity,
  'id' | 'title' | 'description' | 'privacy' | 'expiresAt' | 'joinedCount' | 'desiredMemberCount' | 'host' | 'game'
>

export interface FeedStream {
  readonly twitchLogin: string
  readonly streamTitle: string | null
  /** With "{width}" and "{height}" in it. */
  readonly thumbnailUrl: string | null
  readonly viewerCount: number
  readonly gameName: string | null
  readonly externalGameId: string | null
  readonly streamer: Person
}

/** Why a game is recommended. */
export interface RecReason {
  readonly kind: 'LIKED_GAME' | 'PREFERENCE' | 'POPULAR'
  readonly anchorGameTitle: string | null
  readonly matchedTags: readonly string[]
}

/** One entry of the feed as the service sends it. What it is about stands in the field of its kind. */
export interface FeedItem {
  readonly itemType:
    | 'CONNECTION_POST'
    | 'PLAYLIST'
    | 'REVIEW'
    | 'ARTICLE'
    | 'GAME'
    | 'PRICE_DEAL'
    | 'ACTIVITY'
    | 'STREAM'
    | (string & {})
  readonly itemId: string
  readonly authorId?: string | null
  readonly score?: number
  readonly reasonCode?: 'OWN_POST' | 'POPULAR_POST' | 'CREATOR_POST' | 'CURATED_POST' | (string & {}) | null
  /** "CONNECTION" is among them when it comes from the player's own network. */
  readonly sources?: readonly string[]
  readonly gameType?: string | null
  readonly post?: Post | null
  readonly playlist?: Playlist | null
  readonly review?: ReviewItem | null
  readonly externalGame?: Game | null
  readonly article?: FeedArticle | null
  readonly activity?: FeedActivity | null
  readonly stream?: FeedStream | null
  readonly repostedBy?: Person | null
  readonly recReason?: RecReason | null
  readonly reasonDetail?: Readonly<Record<string, unknown>> | null
}

/** An item in its place: the same one may come again further down. */
export interface ListedItem extends FeedItem {
  readonly renderKey: string
  /** With this one the feed starts over from its top. */
  readonly isRestart?: boolean
}
