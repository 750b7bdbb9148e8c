import type { Rating, SafetyDecision } from '../../../../shared/service/management/moderation.ts'
import { ask } from '../../../core/service/ask.ts'
import { logged, readResult } from '../../../core/service/quiet.ts'
import { toPage } from '../api/items-page.ts'

export type { Rating, SafetyDecision, ScannedPost } from '../../../../shared/service/management/moderation.ts'

export const RATINGS = ['INAPPROPRIATE', 'MATURE', 'FRIENDLY'] as const satisfies readonly Rating[]

const SCANNED_POST = { post: { postId: '', author: { displayName: '' }, media: [{ mediaType: '' }] } } as const

const contentSafetyApi = {
  listQueue: (rating: Rating, page: number, size: number) =>
    readResult(
      ask(
        'GET /api/management/content-safety',
        { query: { rating, page, size } },
        { needs: { items: [SCANNED_POST] } },
      ).then((answer) => toPage(answer, page, size)),
      'Failed to list the content safety queue:',
    ),
  /** Refused if somebody else has changed the rating since it was `seenRating`. */
  act: (postId: string, decision: SafetyDecision, seenRating: Rating) =>
    logged(
      ask('PATCH /api/management/content-safety/:postId', { postId, body: { ...decision, seenRating } }),
      'Failed to act on a content safety item:',
    ),
}

export const useContentSafetyApi = () => contentSafetyApi
