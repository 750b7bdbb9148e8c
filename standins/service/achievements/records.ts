export interface EarnedAchievement {
  userId: string
  code: string
  earnedAt: string
  /** Among those that the player shows on their profile, from 0; nothing for the others. */
  place?: number | undefined
}

/** What a player has done so far, by achievement code. */
export interface Progress {
  userId: string
  /** Totals that each device reported. */
  devices: Readonly<Record<string, Readonly<Record<string, number>>>>
  tourPages: readonly string[]
}
