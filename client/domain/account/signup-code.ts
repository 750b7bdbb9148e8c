import { ask } from '../../core/service/ask.ts'
import { shortLinkBase } from '../share/share-links.ts'

export type { OwnSignupCode } from '../../../shared/service/account.ts'

/** Nothing for players without one. */
export const getMySignupCode = () =>
  ask('GET /api/signup-codes/mine', {}, { needs: { nothingOr: { code: '', signupCount: 0 } } })

export const signupLink = (code: string) => `${shortLinkBase()}/?ref=${code}`
