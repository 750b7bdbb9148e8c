import { browseCommunity, type BrowseQuery } from '../../core/service/browse.ts'
import type { Person } from '../people/person.ts'

export type BlogPostStatus = 'PENDING' | 'APPROVED' | 'DENIED' | 'ARCHIVED'

/** An article of the blog; the public reads it at `/resources/…`. */
export interface BlogPost {
  readonly id: string
  readonly slug: string
  readonly title: string
  readonly excerpt?: string | null
  readonly markdownBody?: string
  /** The text as the service renders it, to be cleaned before it is shown. */
  readonly renderedHtml?: string | null
  readonly coverImageFileName?: string | null
  readonly coverImageLink?: string | null
  readonly status: BlogPostStatus
  readonly likeCount: number
  /** Said in lists only. */
  readonly likedByCurrentUser?: boolean | null
  readonly createdAt: string
  readonly approvedAt?: string | null
  readonly owningUser: Person
}

export const isEditable = ({ status }: Pick<BlogPost, 'status'>) => status === 'PENDING' || status === 'APPROVED'

export const ARTICLE_SORTS = ['RECENT', 'ALPHABETICAL'] as const
export type ArticleSort = (typeof ARTICLE_SORTS)[number]

export const browseArticles = (query: BrowseQuery & { readonly sort: ArticleSort }) =>
  browseCommunity<BlogPost>('articles', query)

/** When it came out; before that, when it was written. */
export const publishedAt = ({ approvedAt, createdAt }: Pick<BlogPost, 'approvedAt' | 'createdAt'>) =>
  approvedAt || createdAt

export const articlePath = (slug: string) => `/resources/${encodeURIComponent(slug)}`
