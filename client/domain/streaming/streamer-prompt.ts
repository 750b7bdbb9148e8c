/*
 * Chooses how the streamer prompt appears from the player's stored answers and the given time.
 */
import type { StreamerPromptAnswers } from '../../../shared/service/account.ts'

const MOST_SNOOZES = 2

/** Whether, and how loudly, to ask a player about recording their streams. */
export function streamerPromptPresentation(
  user: StreamerPromptAnswers | null | undefined,
  now: number,
): 'hidden' | 'card' | 'banner' {
  if (!user) return 'hidden'
  const { streamerPromptState, streamerPromptSnoozeCount, streamerPromptSnoozedUntil } = user
  if ((streamerPromptState ?? 'UNSEEN') === 'UNSEEN') return 'card'
  // A missing count is taken as 1 and still allows the banner; 3 hides it.
  if (streamerPromptState !== 'SNOOZED' || (streamerPromptSnoozeCount ?? 1) > MOST_SNOOZES) return 'hidden'
  // A missing date parses to NaN, which is never greater than `now`, so the banner shows.
  return Date.parse(streamerPromptSnoozedUntil ?? '') > now ? 'hidden' : 'banner'
}
