const ARTICLE_STATUSES = ['PENDING', 'APPROVED', 'DENIED', 'ARCHIVED'] as const

/** An article of the Kestova blog. */
export interface Article {
  id: string
  slug: string
  title: string
  markdownBody: string
  /** The file of the article's picture. */
  cover: string
  authorId: string
  /** Only approved articles are public. An archived one can be published again. */
  status: (typeof ARTICLE_STATUSES)[number]
  createdAt: string
  approvedAt: string | null
  /** The network addresses from which the article was liked, because readers need no account. */
  likerAddresses: readonly string[]
  /** An additional number of likes for the samples. */
  crowdLikes: number
  /** The key of the request that created the article, to recognise a repeated one. */
  requestKey?: string | undefined
}

export interface Bookmark {
  userId: string
  articleId: string
  createdAt: string
}
