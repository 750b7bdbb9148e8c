import { api, authJsonConfig, optionalAuthJsonConfig } from '../service/http.ts'

export interface SignupCode {
  /** As it is written by its owner. */
  readonly code: string
  readonly holderDisplayName?: string | null
}

/** Finds a code by itself, or by the profile that a new player came from. */
export const lookupCode = async (query: { code?: string; profile?: string }) =>
  (await api.get<SignupCode | ''>('/api/signup-codes/lookup', { ...optionalAuthJsonConfig(), query })) || undefined

/** Tells the service who brought this new player. */
export const attributeSignup = (attribution: { code?: string; referredByDisplayName?: string }) =>
  api.post('/api/signup-codes/attribute', attribution, authJsonConfig())
