import { api, authJsonConfig, path } from '../../../core/service/http.ts'
import { logged } from '../../../core/service/quiet.ts'
import { toPage, type ItemsPage } from '../api/items-page.ts'

export const RATINGS = ['INAPPROPRIATE', 'MATURE', 'FRIENDLY'] as const
export type Rating = (typeof RATINGS)[number]

export interface ScannedMedia {
  /** All but pictures are videos. */
  readonly mediaType: string
  readonly mediaLink: string
  readonly posterUrl?: string | null
}

/** A post that the content scan rated. */
export interface ScannedPost {
  readonly post: {
    readonly postId: string
    readonly author: { readonly displayName: string }
    readonly title?: string | null
    readonly caption?: string | null
    readonly media: readonly ScannedMedia[]
  }
  /** HELD ones wait for staff. */
  readonly status: string
  readonly rating: Rating
  readonly labels?: string | null
  readonly scannedAt?: string | null
}

export type SafetyDecision =
  | { readonly action: 'APPROVE'; readonly rating: 'FRIENDLY' | 'MATURE' }
  | { readonly action: 'REMOVE' }

const contentSafetyApi = {
  async listQueue(rating: Rating, page: number, size: number) {
    const query = { rating, page, size }
    const answer = await api.get<ItemsPage<ScannedPost>>('/api/management/content-safety', {
      ...authJsonConfig(),
      query,
    })
    return toPage(answer, page, size)
  },
  act: (postId: string, decision: SafetyDecision) =>
    logged(
      api.patch(path`/api/management/content-safety/${postId}`, decision, authJsonConfig()),
      'Failed to act on a content safety item:',
    ),
}

export const useContentSafetyApi = () => contentSafetyApi
