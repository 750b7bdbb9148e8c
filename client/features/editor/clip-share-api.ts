/*
 * Requests for sharing a cloud clip and for listing its recipients. Both go through `orNull`,
 * which logs a failure and answers null.
 */
import { api, authJsonConfig, failureText, path } from '../../core/service/http.ts'

export const MAX_SHARE_RECIPIENTS = 10

/**
 * The returned promise doesn't reject when the call fails, so callers have to test for null
 * instead of catching an error.
 */
async function orNull<Answer>(call: Promise<Answer>, failure: string): Promise<Answer | null> {
  try {
    return await call
  } catch (error) {
    console.error(failure, failureText(error))
    return null
  }
}

/** Sends a cloud clip to other players. Answers null where it failed. */
export const cloudClipShareApi = () => ({
  share: (cloudClipId: string, recipientIds: readonly string[]) =>
    orNull(
      api.post(path`/api/cloud-clips/${cloudClipId}/share`, { recipientIds }, authJsonConfig()),
      'Failed to share a cloud clip:',
    ),
  recipients: (cloudClipId: string) =>
    orNull(
      api.get(path`/api/cloud-clips/${cloudClipId}/recipients`, authJsonConfig()),
      'Failed to load the recipients of a cloud clip:',
    ),
})
