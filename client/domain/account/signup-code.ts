import { api, authJsonConfig } from '../../core/service/http.ts'
import { shortLinkBase } from '../share/share-links.ts'

/** A player's own code: whoever signs up with it counts toward them. */
export interface OwnSignupCode {
  readonly code: string
  readonly signupCount: number
}

/** Nothing for players without one. */
export const getMySignupCode = async () =>
  (await api.get<OwnSignupCode | ''>('/api/signup-codes/mine', authJsonConfig())) || undefined

export const signupLink = (code: string) => `${shortLinkBase()}/?ref=${code}`
