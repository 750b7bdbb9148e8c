import type { Person } from '../../people/person.ts'
import type { Post } from '../post.ts'

interface ShownGame {
  readonly name: string
  readonly storeImageUrl?: string | null
  readonly iconUrl?: string | null
  readonly source?: string | null
}

export interface ViewedReview {
  readonly rating: {
    readonly ratingId: string
    readonly slug?: string | null
    readonly user: Person
    readonly createdAt: string
    /** Up to five, in halves. */
    readonly rating: number
    readonly comment?: string | null
    readonly externalGame?: ShownGame | null
  }
  readonly commentCount?: number
}

export interface ViewedPlaylistItem {
  readonly playlistItemId: string
  readonly title?: string | null
  readonly externalGame?: ShownGame | null
}

export interface ViewedPlaylist {
  readonly playlistId: string
  readonly user: Person
  readonly createdAt: string
  readonly title: string
  readonly description?: string | null
  readonly coverImageLink?: string | null
  readonly items: readonly ViewedPlaylistItem[]
  readonly likedByCurrentUser?: boolean
  readonly likeCount?: number
}

/** What the viewer shows; the screen that opened it owns the record, and changes it. */
export type ViewerTarget =
  | { readonly type: 'POST'; readonly post: Post }
  | { readonly type: 'REVIEW'; readonly review: ViewedReview }
  | { readonly type: 'PLAYLIST'; readonly playlist: ViewedPlaylist }
