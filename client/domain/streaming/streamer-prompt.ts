/** What the player has answered so far when asked about streaming. */
export interface StreamerPromptAnswers {
  streamerPromptState?: 'UNSEEN' | 'SNOOZED' | 'ACCEPTED' | 'DECLINED' | null
  streamerPromptSnoozeCount?: number | null
  streamerPromptSnoozedUntil?: string | null
}

const MOST_SNOOZES = 2

/** Whether, and how loudly, to ask a player about recording their streams. */
export function streamerPromptPresentation(
  user: StreamerPromptAnswers | null | undefined,
  now: number,
): 'hidden' | 'card' | 'banner' {
  if (!user) return 'hidden'
  const { streamerPromptState, streamerPromptSnoozeCount, streamerPromptSnoozedUntil } = user
  if ((streamerPromptState ?? 'UNSEEN') === 'UNSEEN') return 'card'
  if (streamerPromptState !== 'SNOOZED' || (streamerPromptSnoozeCount ?? 1) > MOST_SNOOZES) return 'hidden'
  return Date.parse(streamerPromptSnoozedUntil ?? '') > now ? 'hidden' : 'banner'
}
