import type { NewGameClaim } from '../../../shared/service/account.ts'
import { ask } from '../../core/service/ask.ts'

const CLAIM = { claimId: '', game: { name: '' } } as const

export const useGameClaimsApi = () => ({
  submitClaim: (claim: NewGameClaim) => ask('POST /api/game-claims', { body: claim }, { needs: CLAIM }),
  listMyClaims: () => ask('GET /api/game-claims/mine', {}, { needs: [CLAIM] }),
})
