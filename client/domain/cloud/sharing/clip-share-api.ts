import { api, authJsonConfig, path, withRequestKey } from '../../../core/service/http.ts'
import { orNull, retryOnceWhenLost } from '../../../core/service/quiet.ts'
import { beginAttempt } from '../../../core/session/attempts.ts'

export const MAX_SHARE_RECIPIENTS = 10

/** Everybody whom a clip was sent to stands in one of these lists, by user id. */
export interface ShareResult {
  readonly delivered: readonly string[]
  /** Those who take no clips, or not from this player. */
  readonly ineligible: readonly string[]
  readonly alreadyHeld: readonly string[]
}

/** Sends a cloud clip to other players. Answers null where it failed. */
export const cloudClipShareApi = () => ({
  async share(cloudClipId: string, recipientIds: readonly string[]): Promise<ShareResult | null> {
    // Asked once more, the service would only say that they have the clip.
    const { requestKey, end } = beginAttempt(`share ${cloudClipId} ${recipientIds}`, recipientIds)
    const options = withRequestKey(authJsonConfig(), requestKey)
    const result = await orNull(
      retryOnceWhenLost(() =>
        api.post<ShareResult>(path`/api/cloud-clips/${cloudClipId}/share`, { recipientIds }, options),
      ),
      'Failed to share a cloud clip:',
    )
    if (result) end()
    return result
  },
  /** Who has the clip already. */
  recipients: (cloudClipId: string) =>
    orNull(
      api.get<{ recipientIds: readonly string[] }>(path`/api/cloud-clips/${cloudClipId}/recipients`, authJsonConfig()),
      'Failed to load the recipients of a cloud clip:',
    ),
})
