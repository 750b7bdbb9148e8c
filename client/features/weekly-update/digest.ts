import { api, authJsonConfig, failureText } from '../../core/service/http.ts'

/** A piece of news about a game that the player follows. */
export interface NewsArticle {
  readonly articleId: string
  readonly title: string
  readonly summary?: string | null
  readonly url: string
  readonly source: string
  readonly gameId?: string | null
  readonly externalGameId?: string | null
  readonly gameTitle?: string | null
  readonly imageUrl?: string | null
  readonly gameCoverUrl?: string | null
}

export interface GeneralNews {
  readonly url: string
  readonly title: string
  readonly summary?: string | null
  readonly imageUrl?: string | null
}

/** A week of news, made for one player. */
export interface NewsDigest {
  readonly generatedAt: string
  readonly isoWeek: string
  readonly articles: readonly NewsArticle[]
  /** The same as one text: paragraphs with links. */
  readonly prose: string | null
  /** For each paragraph the game that it is about; null for an introduction. */
  readonly coveredGameIds: readonly (string | null)[]
  readonly generalNews: readonly GeneralNews[]
}

export type DigestAnswer =
  | { readonly state: 'pending' | 'empty' | 'error' }
  | { readonly state: 'ready'; readonly digest: NewsDigest }

const [IN_THE_MAKING, NONE_YET] = [202, 204]

export async function getLatestDigest(): Promise<DigestAnswer> {
  try {
    const { status, data: digest } = await api.request<NewsDigest>({
      ...authJsonConfig(),
      method: 'GET',
      path: '/api/me/news-digest/latest',
    })
    if (status === IN_THE_MAKING) return { state: 'pending' }
    return status === NONE_YET ? { state: 'empty' } : { state: 'ready', digest }
  } catch (error) {
    console.error('Error fetching news digest:', failureText(error))
    return { state: 'error' }
  }
}
