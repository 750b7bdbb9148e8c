export interface EarnedAchievement {
  userId: string
  code: string
  earnedAt: string
  showcased: boolean
}

/** What a player has done so far, by achievement code. */
export interface Progress {
  userId: string
  /** Totals that each device reported. */
  devices: Readonly<Record<string, Readonly<Record<string, number>>>>
  tourPages: readonly string[]
}
