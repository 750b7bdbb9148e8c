export type { CurrentUser } from '../../../shared/service/account.ts'

/** Who signed in, as the identity provider tells it. */
export interface AuthenticatedAccount {
  accountId: string
  pictureLink: string
  authBio: string
  email: string
}

/**
 * A claim that is missing or not a string becomes an empty string, so a number 42 in `sub` gives
 * no account id instead of "42".
 */
const text = (value: unknown) => (typeof value === 'string' ? value : '')

export const accountFromClaims = (claims: Readonly<Record<string, unknown>>): AuthenticatedAccount => ({
  accountId: text(claims['sub']),
  pictureLink: text(claims['picture']),
  authBio: text(claims['bio']),
  email: text(claims['email']),
})
