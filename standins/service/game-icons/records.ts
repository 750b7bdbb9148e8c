/** An icon that a player's computer has extracted from a game's program, for games without an icon in the catalogue. */
export interface GameIcon {
  gameProcessIconId: string
  displayName: string
  executable: string | null
  file: string
  /** The file was made by `squarePngOf`. Earlier versions stored it as it was sent. */
  isDrawn?: boolean
  /** The hash of the picture as it was sent, to recognise it under other names. */
  digest: string
  status: 'ACTIVE' | 'LOCKED' | 'REJECTED'
  submittedById: string
  /** Other players who have sent the same picture. */
  agreedByIds: readonly string[]
  createdAt: string
  linkedExternalGameId: string | null
}
