/** A player says that they made a game; approved, it stands on their profile. */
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
