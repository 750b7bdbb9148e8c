import type { ClipTag } from '../../../shared/clip-tags.ts'
import type { ReactionKind } from '../../../shared/service/posts.ts'
import type { Experience } from '../games/records.ts'
import type { MediaKind } from '../media/records.ts'
import type { Named } from '../people/named.ts'
import type { Scan } from './scan.ts'

/** Letters. */
export const MAX_CAPTION = 2200

export interface Post {
  postId: string
  slug: string
  authorId: string
  /** The key of the request that made it, behind its player's id. */
  requestKey?: string | undefined
  createdAt: string
  title?: string | undefined
  caption?: string | undefined
  named?: readonly Named[] | undefined
  media: readonly PostMedia[]
  gameId?: string | undefined
  gameName?: string | undefined
  ugc?: Experience | undefined
  eventCategory?: string | undefined
  gameEventMeta?: string | undefined
  /** Unset once it is ready. */
  status?: 'PROCESSING' | 'FAILED' | undefined
  scan: Scan
  clipTags?: readonly ClipTag[] | undefined
  /** Its clips are being processed until then, in Unix milliseconds. */
  readyAt?: number | undefined
  viewCount: number
  /** Kind of reaction by player. */
  reactions: Readonly<Record<string, ReactionKind>>
  /** When each player reposted it. */
  reposts: Readonly<Record<string, string>>
  hiddenBy?: readonly string[]
  /** People outside the samples, so that counts look lived in. */
  crowd: { likes: number; reposts: number }
}

export interface PostMedia {
  mediaType: MediaKind
  file: string
  poster?: string | undefined
  durationSec?: number | undefined
  posterSeconds?: number | undefined
  cloudClipId?: string | undefined
  /** Of a clip that came with the post: its copy may come into the player's library later. */
  contentHash?: string | undefined
  width?: number | undefined
  height?: number | undefined
  /** A picture that the service made of a game's event; a post of such pictures shows as a card. */
  isWinCard?: boolean | undefined
}
