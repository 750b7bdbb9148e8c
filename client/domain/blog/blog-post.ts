/*
 * Holds what the blog's modules share about posts: the fields needed of a post, the rule for
 * editing, the sort orders, the path of an article and the search among the community's articles.
 */
import type { BlogPost } from '../../../shared/service/blog.ts'
import { ask } from '../../core/service/ask.ts'
import type { BrowseQuery } from '../../core/service/browse.ts'
import { readResult } from '../../core/service/quiet.ts'
import { PERSON } from '../../core/service/record-needs.ts'

export type { BlogPost, BlogPostStatus, FullBlogPost } from '../../../shared/service/blog.ts'

export const BLOG_POST = { id: '', likeCount: 0, owningUser: PERSON } as const

export const isEditable = ({ status }: Pick<BlogPost, 'status'>) => status === 'PENDING' || status === 'APPROVED'

/**
 * `ArticleSort` is derived from this list, so an order added here is at once allowed in
 * `browseArticles`.
 */
export const ARTICLE_SORTS = ['RECENT', 'ALPHABETICAL'] as const
export type ArticleSort = (typeof ARTICLE_SORTS)[number]

/**
 * The search text is trimmed, and blank text counts as no search: " aim " is sent as "aim", "  "
 * as undefined.
 */
export const browseArticles = ({ search, page, size, sort }: BrowseQuery & { readonly sort: ArticleSort }) =>
  readResult(
    ask(
      'GET /api/community/browse/articles',
      { query: { page, size, sort, search: search?.trim() || undefined } },
      { needs: { content: [BLOG_POST] } },
    ),
    'Error browsing community articles:',
  )

/** When it came out; before that, when it was written. */
export const publishedAt = ({ approvedAt, createdAt }: Pick<BlogPost, 'approvedAt' | 'createdAt'>) =>
  approvedAt || createdAt

/**
 * Encoding keeps the slug a single part of the path: "a/b" becomes "/resources/a%2Fb".
 */
export const articlePath = (slug: string) => `/resources/${encodeURIComponent(slug)}`
