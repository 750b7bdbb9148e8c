import type { Experience } from '../games/records.ts'
import type { MediaKind } from '../media/records.ts'

export interface Post {
  postId: string
  slug: string
  authorId: string
  createdAt: string
  title?: string | undefined
  caption?: string | undefined
  media: readonly PostMedia[]
  gameId?: string | undefined
  gameName?: string | undefined
  ugc?: Experience | undefined
  eventCategory?: string | undefined
  gameEventMeta?: string | undefined
  viewCount: number
  commentCount: number
  topComment?: { authorId: string; body: string }
  /** Kind of reaction by player. */
  reactions: Readonly<Record<string, string>>
  reposterIds: readonly string[]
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
}
