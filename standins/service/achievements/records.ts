export interface EarnedAchievement {
  userId: string
  code: string
  earnedAt: string
  /** Its place among the achievements on the player's profile, from 0. Undefined if it isn't shown there. */
  place?: number | undefined
  /** Says the same in older records, which know no order. */
  showcased?: boolean | undefined
}

/** What a player has done so far, by achievement code. */
export interface Progress {
  userId: string
  /** Totals that each device reported. */
  devices: Readonly<Record<string, Readonly<Record<string, number>>>>
  tourPages: readonly string[]
}
