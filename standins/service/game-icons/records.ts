/** The icon of a game that the catalogue has none for, as a player's computer read it out of the game's program. */
export interface GameIcon {
  gameProcessIconId: string
  displayName: string
  executable: string | null
  file: string
  /** Tells the same picture again, under whatever name it comes. */
  digest: string
  status: 'ACTIVE' | 'LOCKED' | 'REJECTED'
  submittedById: string
  /** Other players who sent the same picture. */
  agreedByIds: readonly string[]
  createdAt: string
  linkedExternalGameId: string | null
}
