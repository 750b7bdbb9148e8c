const ARTICLE_STATUSES = ['PENDING', 'APPROVED', 'DENIED', 'ARCHIVED'] as const

/** A text of the Kestova blog. */
export interface Article {
  id: string
  slug: string
  title: string
  markdownBody: string
  /** The file of its picture. */
  cover: string
  authorId: string
  /** Only approved ones are public; an archived one can come back. */
  status: (typeof ARTICLE_STATUSES)[number]
  createdAt: string
  approvedAt: string | null
  /** Where the likes came from: readers need no account. */
  likerAddresses: readonly string[]
  /** Likes of readers who are not among the samples. */
  crowdLikes: number
  /** Of the request that made it. */
  requestKey?: string | undefined
}

/** An article that a player wants to find again. */
export interface Bookmark {
  userId: string
  articleId: string
  createdAt: string
}
