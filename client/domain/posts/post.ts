import type { Person } from '../people/person.ts'
import type { PostGame } from '../games/post-game-link.ts'

/** In the order in which the picker and the tabs show them. */
export const REACTION_KINDS = ['LIKE', 'FUNNY', 'SHOCKED', 'SAD'] as const
export type ReactionKind = (typeof REACTION_KINDS)[number]
export type ReactionCounts = Readonly<Partial<Record<ReactionKind, number>>>

export interface PostMedia {
  readonly mediaType: 'IMAGE' | 'VIDEO'
  /** "KESTOVA_CLIP" plays in our own player; any other video is a page of the site that plays it. */
  readonly source: 'KESTOVA_CLIP' | (string & {})
  readonly mediaLink: string
  readonly posterUrl?: string | null
  readonly thumbHash?: string | null
  readonly width?: number | null
  readonly height?: number | null
}

/** A world that players made inside a game. */
export interface Experience {
  readonly ugcExperienceId?: string | null
  readonly name?: string | null
  readonly iconUrl?: string | null
}

export interface TopComment {
  readonly author: Person
  readonly body?: string | null
}

/** A moment that the game itself told of. */
export interface GameEvent {
  readonly eventCategory: string
  /** Its facts, as JSON. */
  readonly meta?: string | null
  readonly gameTitle?: string | null
  readonly gameIconLink?: string | null
  readonly gameCoverImageLink?: string | null
  readonly externalGameId?: string | null
  readonly pathlumeEligible?: boolean
}

/**
 * A post as the service sends it. All copies of one post on a screen share one record, so what the player does to one
 * shows on all; the fields that readers change are therefore not read-only.
 */
export interface Post {
  readonly postId: string
  readonly slug?: string | null
  readonly postType?: string
  readonly author: Person
  readonly createdAt: string
  title?: string | null
  caption?: string | null
  mentions?: readonly Person[]
  readonly media: readonly PostMedia[]
  readonly game?: PostGame | null
  readonly ugc?: Experience | null
  readonly gameEvent?: GameEvent | null
  /** Everything but these three is a published post. */
  status?: 'PROCESSING' | 'FAILED' | 'HELD' | (string & {})
  viewCount?: number
  commentCount: number
  topComment?: TopComment | null
  likerSample?: readonly Person[]
  liked?: boolean
  likeCount: number
  viewerReaction?: ReactionKind | null
  reactionCounts?: ReactionCounts | null
  reposted?: boolean
  repostCount?: number
}

export const isKestovaClip = ({ mediaType, source }: PostMedia) => mediaType === 'VIDEO' && source === 'KESTOVA_CLIP'

export const postPath = ({ slug, postId }: Pick<Post, 'slug' | 'postId'>) =>
  `/posts/${encodeURIComponent(slug || postId)}`
