import type { ClipTag } from '../../../shared/clip-tags.ts'
import type { ReactionKind } from '../../../shared/service/posts.ts'
import type { Experience } from '../games/records.ts'
import type { MediaKind } from '../media/records.ts'
import type { Named } from '../people/named.ts'
import type { Scan } from './scan.ts'

/** In characters. */
export const MAX_CAPTION = 2200

export interface Post {
  postId: string
  slug: string
  authorId: string
  /** The author's id and the key of the request that created the post, to recognise a repeated one. */
  requestKey?: string | undefined
  /** The id of the upload that brought the film. */
  uploadId?: string | undefined
  createdAt: string
  title?: string | undefined
  caption?: string | undefined
  named?: readonly Named[] | undefined
  media: readonly PostMedia[]
  /** The media have passed `ShownMedia`. Earlier versions checked less. */
  isMediaChecked?: boolean
  gameId?: string | undefined
  gameName?: string | undefined
  ugc?: Experience | undefined
  eventCategory?: string | undefined
  gameEventMeta?: string | undefined
  /** Undefined once the post is ready. */
  status?: 'PROCESSING' | 'FAILED' | undefined
  scan: Scan
  clipTags?: readonly ClipTag[] | undefined
  /** When the processing of its clips ends, in Unix milliseconds. */
  readyAt?: number | undefined
  viewCount: number
  /** The kind of reaction, by player id. */
  reactions: Readonly<Record<string, ReactionKind>>
  /** The time of each repost, by player id. */
  reposts: Readonly<Record<string, string>>
  hiddenBy?: readonly string[]
  /** Additional numbers for the samples. */
  crowd: { likes: number; reposts: number }
}

export interface PostMedia {
  mediaType: MediaKind
  file: string
  poster?: string | undefined
  durationSec?: number | undefined
  posterSeconds?: number | undefined
  cloudClipId?: string | undefined
  /** The hash of a clip that was sent with the post. The player's library may get a copy of it later. */
  contentHash?: string | undefined
  width?: number | undefined
  height?: number | undefined
  /** A picture that the service has made for a game event. Posts with only such pictures are shown as cards. */
  isWinCard?: boolean | undefined
}
