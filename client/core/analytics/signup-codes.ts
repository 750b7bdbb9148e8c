import type { Body, Query } from '../../../shared/service/calls.ts'
import { ask } from '../service/ask.ts'

export type { SignupCode } from '../../../shared/service/account.ts'

/** Finds a code by itself, or by the profile that a new player came from. Answers nothing for one that is not there. */
export const lookupCode = (query: Query<'GET /api/signup-codes/lookup'>) =>
  ask('GET /api/signup-codes/lookup', { query }, { needs: { nothingOr: { code: '' } } })

/** Tells the service who brought this new player. */
export const attributeSignup = (body: Body<'POST /api/signup-codes/attribute'>) =>
  ask('POST /api/signup-codes/attribute', { body })
