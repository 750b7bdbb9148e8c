import type { ClipAnnouncement, ClipPostFields, ClipUpload, StorageUse } from './clips.ts'
import type { PostGame } from './games.ts'
import type { Page, PageQuery } from './pages.ts'
import type { Person } from './people.ts'

export type ReactionKind = 'LIKE' | 'FUNNY' | 'SHOCKED' | 'SAD'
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

interface TopComment {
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

/** How a post stands after the player's reaction. */
export interface ReactionResult {
  readonly liked: boolean
  readonly likeCount: number
  readonly reactionType?: ReactionKind | null
  readonly reactionCounts?: ReactionCounts | null
}

export interface RepostResult {
  readonly reposted: boolean
  readonly repostCount: number
}

export interface Reactor {
  readonly user: Person
  readonly reactionType: ReactionKind
}

interface PostStats {
  readonly postCount: number
  readonly viewCount: number
  readonly likeCount: number
}

/** What is said of a clip or screenshot that comes straight from the player's computer. */
interface PostDetails extends Omit<ClipPostFields, 'noGame'> {
  readonly eventCategory?: string | undefined
  /** JSON. */
  readonly gameEventMeta?: string | undefined
  readonly robloxUniverseId?: string | undefined
  /** Its copy in the player's library. */
  readonly cloudClipId?: string | undefined
}

interface PostForm extends PostDetails {
  readonly file: File
}

export interface PostCalls {
  /** A picture. */
  'POST /api/posts': { form: PostForm; answer: Post }
  /** A video. */
  'POST /api/posts/clip': { form: PostForm; answer: Post }
  /** Takes a clip's file while its post is still being written. */
  'POST /api/posts/clip/staged/presign': {
    body: Pick<ClipAnnouncement, 'filename' | 'contentType' | 'sizeBytes'>
    answer: ClipUpload
  }
  'POST /api/posts/clip/staged/:uploadId/publish': { body: PostDetails; answer: Post }
  'GET /api/posts/me/stats': { answer: PostStats }
  'GET /api/posts/me/storage': { answer: StorageUse }
  'GET /api/posts/:postId': { answer: Post }
  'GET /api/posts/slug/:slug': { answer: Post }
  'GET /api/posts/by-user/:userId': { query: PageQuery; answer: Page<Post> }
  'GET /api/posts/by-user/:userId/count': { answer: number | undefined }
  /** `ugc` is an experience whose posts come first. */
  'GET /api/posts/by-hashtag/:hashtag': { query: PageQuery & { ugc?: string | undefined }; answer: Page<Post> }
  /** Nothing when no game goes by this hashtag. */
  'GET /api/posts/by-hashtag/:hashtag/game': { answer: PostGame | undefined }
  'PATCH /api/posts/:postId': {
    body: { readonly caption: string; readonly title?: string | undefined }
    answer: Post
  }
  'DELETE /api/posts/:postId': object
  'PATCH /api/posts/:postId/like': { body: Record<string, never>; answer: ReactionResult }
  'PATCH /api/posts/:postId/unlike': { body: Record<string, never>; answer: ReactionResult }
  'PATCH /api/posts/:postId/react': { body: { readonly type: ReactionKind }; answer: ReactionResult }
  'PATCH /api/posts/:postId/repost': { body: Record<string, never>; answer: RepostResult }
  'PATCH /api/posts/:postId/unrepost': { body: Record<string, never>; answer: RepostResult }
  'GET /api/posts/:postId/reactions': {
    query: PageQuery & { type?: ReactionKind | undefined }
    answer: Page<Reactor>
  }
  'POST /api/posts/:postId/views': object
  /** From the player's own lists. */
  'POST /api/posts/:postId/hide': object
  'DELETE /api/posts/:postId/hide': object
}
