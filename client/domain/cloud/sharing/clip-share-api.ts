import { api, authJsonConfig, path } from '../../../core/service/http.ts'
import { orNull } from '../../../core/service/quiet.ts'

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
  share: (cloudClipId: string, recipientIds: readonly string[]) =>
    orNull(
      api.post<ShareResult>(path`/api/cloud-clips/${cloudClipId}/share`, { recipientIds }, authJsonConfig()),
      'Failed to share a cloud clip:',
    ),
  /** Who has the clip already. */
  recipients: (cloudClipId: string) =>
    orNull(
      api.get<{ recipientIds: readonly string[] }>(path`/api/cloud-clips/${cloudClipId}/recipients`, authJsonConfig()),
      'Failed to load the recipients of a cloud clip:',
    ),
})
