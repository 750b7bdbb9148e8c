import { api, authJsonConfig } from '../../core/service/http.ts'

/** A player says that a game is theirs; our team looks into it. */
export interface GameClaim {
  readonly claimId: string
  readonly game: { readonly name: string }
  readonly status: 'PENDING' | 'APPROVED' | 'REJECTED'
  readonly createdAt: string
  readonly reviewNote?: string | null
}

export interface NewGameClaim {
  readonly externalGameId: string
  readonly proofUrl: string
  readonly contactEmail?: string
  readonly message?: string
}

export const useGameClaimsApi = () => ({
  submitClaim: (claim: NewGameClaim) => api.post<GameClaim>('/api/game-claims', claim, authJsonConfig()),
  listMyClaims: () => api.get<readonly GameClaim[]>('/api/game-claims/mine', authJsonConfig()),
})
