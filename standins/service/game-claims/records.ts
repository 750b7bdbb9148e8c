/** A player's claim to have made a game. Once approved, the game is shown on their profile. */
export interface GameClaim {
  claimId: string
  userId: string
  externalGameId: string
  proofUrl: string
  contactEmail?: string | undefined
  message?: string | undefined
  status: 'PENDING' | 'APPROVED' | 'REJECTED'
  createdAt: string
  reviewedAt?: string | undefined
  reviewNote: string | null
}
