import { browseCommunity, type BrowseQuery } from '../../core/service/browse.ts'
import type { Page, ReadResult } from '../../core/service/page.ts'
import type { Game } from '../../domain/games/game.ts'
import type { Person } from '../../domain/people/person.ts'
import type { Playlist } from '../../domain/playlists/playlist.ts'
import type { Post } from '../../domain/posts/post.ts'
import type { IntegrationKey } from '../../domain/profiles/integration-data.ts'
import type { ProfileTheme } from '../../domain/profiles/theme/theme.ts'
import type { ReviewItem } from '../../domain/reviews/rating.ts'
import type { BrowseTab } from './explore-query.ts'

type LinkFlags = { readonly [Key in IntegrationKey as `has${Capitalize<Key>}`]?: boolean }

/** A player as the list of players shows one. */
export interface PlayerEntry {
  readonly user: Person &
    LinkFlags & { readonly profileTheme?: (ProfileTheme & { userCardAvatarBorderColor?: string | null }) | null }
  /** Missing where the player keeps it to themselves. */
  followerCount?: number | null
  readonly postCount?: number | null
  readonly bannerImageLink?: string | null
  readonly recentPosts?: readonly { postId: string; imageUrl?: string | null; thumbHash?: string | null }[]
}

/** What each list holds. */
export interface ExploreItems {
  posts: Post
  players: PlayerEntry
  playlists: Playlist
  reviews: ReviewItem
  games: Game
}
export type ExploreItem = ExploreItems[keyof ExploreItems]

export function itemId(item: ExploreItem): string {
  if ('postId' in item) return item.postId
  if ('playlistId' in item) return item.playlistId
  if ('rating' in item) return item.rating.ratingId
  return 'user' in item ? item.user.userId : item.externalGameId
}

/** Who made it, or the player that it is. */
export function ownerId(item: ExploreItem): string | undefined {
  if ('author' in item) return item.author.userId
  if ('rating' in item) return item.rating.user.userId
  return 'user' in item ? item.user.userId : undefined
}

/** The service calls players users. */
export const readItems = (tab: BrowseTab, query: BrowseQuery): Promise<ReadResult<Page<ExploreItem>>> =>
  browseCommunity(tab === 'players' ? 'users' : tab, query)
