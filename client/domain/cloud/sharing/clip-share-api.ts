import type { ShareResult } from '../../../../shared/service/clips.ts'
import { ask } from '../../../core/service/ask.ts'
import { orNull, retryOnceWhenLost } from '../../../core/service/quiet.ts'
import { beginAttempt } from '../../../core/session/attempts.ts'

export type { ShareResult } from '../../../../shared/service/clips.ts'

export const MAX_SHARE_RECIPIENTS = 10

const RESULT = { delivered: [], ineligible: [], alreadyHeld: [] } as const

/** Sends a cloud clip to other players. Answers null where it failed. */
export const cloudClipShareApi = () => ({
  async share(cloudClipId: string, recipientIds: readonly string[]): Promise<ShareResult | null> {
    // The same key for a repeated call. Otherwise, the service would only answer that the friends have the clip
    // already.
    const { requestKey, end } = beginAttempt(`share ${cloudClipId} ${recipientIds}`, recipientIds)
    const question = { cloudClipId, body: { recipientIds } }
    const result = await orNull(
      retryOnceWhenLost(() => ask('POST /api/cloud-clips/:cloudClipId/share', question, { requestKey, needs: RESULT })),
      'Failed to share a cloud clip:',
    )
    if (result) end()
    return result
  },
  /** Who has the clip already. */
  recipients: (cloudClipId: string) =>
    orNull(
      ask('GET /api/cloud-clips/:cloudClipId/recipients', { cloudClipId }, { needs: { recipientIds: [] } }),
      'Failed to load the recipients of a cloud clip:',
    ),
})
