import type { BlogPost } from './blog.ts'
import type { Game, GameHit } from './games.ts'
import type { IntegrationKey } from './integrations.ts'
import type { Page, PageQuery } from './pages.ts'
import type { Person } from './people.ts'
import type { Playlist } from './playlists.ts'
import type { Post } from './posts.ts'
import type { ProfileTheme } from './profiles.ts'
import type { Rating, ReviewItem } from './reviews.ts'

/** What a search over everything finds. The games come in one of two forms. */
export interface SearchResult {
  readonly users: readonly Person[]
  readonly posts: readonly Post[]
  readonly playlists: readonly Playlist[]
  readonly reviews: readonly Rating[]
  readonly hashtags: readonly string[]
  readonly unifiedGames?: readonly GameHit[] | null
  readonly externalGames?: readonly Game[] | null
}

type LinkFlags = { readonly [Key in IntegrationKey as `has${Capitalize<Key>}`]?: boolean }

/** A player as the list of players shows one. */
export interface PlayerEntry {
  readonly user: Person &
    LinkFlags & {
      readonly profileTheme?: (ProfileTheme & { readonly userCardAvatarBorderColor?: string | null }) | null
    }
  /** Missing where the player keeps it to themselves. */
  followerCount?: number | null
  readonly postCount?: number | null
  readonly bannerImageLink?: string | null
  readonly recentPosts?: readonly {
    readonly postId: string
    readonly imageUrl?: string | null
    readonly thumbHash?: string | null
  }[]
}

/** A game of which there is something to see. */
export interface BrowsedGame {
  readonly externalGameId: string
  readonly name: string
  readonly count: number
}

/** A choice among what the community has made. */
export interface BrowseFields extends PageQuery {
  readonly sort?: string | undefined
  /** Whose things; where everybody's are shown there is no choice. */
  readonly scope?: string | undefined
  readonly search?: string | undefined
  /** Ids with commas between: only what is about one of these games. */
  readonly games?: string | undefined
}

export interface SearchCalls extends Record<
  `GET /api/community/browse/${'posts' | 'playlists' | 'reviews'}/games`,
  { query: { search?: string | undefined }; answer: readonly BrowsedGame[] }
> {
  'GET /api/search/global': { query: { query: string }; answer: SearchResult }
  'GET /api/community/browse/posts': { query: BrowseFields; answer: Page<Post> }
  'GET /api/community/browse/users': { query: BrowseFields; answer: Page<PlayerEntry> }
  'GET /api/community/browse/playlists': { query: BrowseFields; answer: Page<Playlist> }
  'GET /api/community/browse/reviews': { query: BrowseFields; answer: Page<ReviewItem> }
  'GET /api/community/browse/articles': { query: BrowseFields; answer: Page<BlogPost> }
}
