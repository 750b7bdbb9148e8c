import { api, authJsonConfig, optionalAuthJsonConfig } from '../service/http.ts'

export interface SignupCode {
  /** As it is written by its owner. */
  code: string
}

export const lookupCode = async (code: string) =>
  (await api.get<SignupCode | ''>('/api/signup-codes/lookup', { ...optionalAuthJsonConfig(), query: { code } })) ||
  undefined

/** Tells the service who brought this new player. */
export const attributeSignup = (attribution: { code?: string; referredByDisplayName?: string }) =>
  api.post('/api/signup-codes/attribute', attribution, authJsonConfig())
