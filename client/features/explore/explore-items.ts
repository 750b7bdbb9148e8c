/*
 * Gives the different kinds of items on the explore page a common way to be read and identified. A
 * tab picks its browse function from a table, and the two id functions tell the items apart by the
 * properties they have, since they carry no common type field.
 */
import type { PlayerEntry } from '../../../shared/service/search.ts'
import {
  browsePlaylists,
  browsePosts,
  type BrowseQuery,
  browseReviews,
  browseUsers,
} from '../../core/service/browse.ts'
import type { Page, ReadResult } from '../../core/service/page.ts'
import type { Game } from '../../domain/games/game.ts'
import type { Playlist } from '../../domain/playlists/playlist.ts'
import type { Post } from '../../domain/posts/post.ts'
import type { ReviewItem } from '../../domain/reviews/rating.ts'
import type { BrowseTab } from './explore-query.ts'

export type { PlayerEntry } from '../../../shared/service/search.ts'

export interface ExploreItems {
  posts: Post
  players: PlayerEntry
  playlists: Playlist
  reviews: ReviewItem
  games: Game
}
export type ExploreItem = ExploreItems[keyof ExploreItems]

/**
 * The order matters: games have none of the tested properties, so they are what remains at the
 * end.
 */
export function itemId(item: ExploreItem): string {
  if ('postId' in item) return item.postId
  if ('playlistId' in item) return item.playlistId
  if ('rating' in item) return item.rating.ratingId
  return 'user' in item ? item.user.userId : item.externalGameId
}

/** The author of an item, or the player who is the item. */
export function ownerId(item: ExploreItem): string | undefined {
  if ('author' in item) return item.author.userId
  if ('rating' in item) return item.rating.user.userId
  return 'user' in item ? item.user.userId : undefined
}

/**
 * Games have no entry, because they are not a browse tab and only appear among the search tabs.
 */
const browse = { posts: browsePosts, players: browseUsers, playlists: browsePlaylists, reviews: browseReviews }

export const readItems = (tab: BrowseTab, query: BrowseQuery): Promise<ReadResult<Page<ExploreItem>>> =>
  browse[tab](query)
