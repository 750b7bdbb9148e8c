import { createHash, randomBytes } from 'node:crypto'
import type { Store } from '../data/store.ts'

/** What an account has allowed a client to do. */
export interface Grant {
  readonly accountId: string
  readonly scope: string
}

/** A refresh token as it is stored: only its hash, never the token itself. */
interface RefreshRecord extends Grant {
  readonly hash: string
  /** All tokens that stem from one sign-in. */
  readonly familyId: string
  readonly expiresAt: number
  readonly usedAt?: number
}

interface Code extends Grant {
  readonly redirectUri: string
  readonly challenge: string
  readonly nonce: string | undefined
  readonly expiresAt: number
  readonly familyId: string
  used: boolean
}

export interface Grants {
  /** A code that can be exchanged once, within a minute. */
  giveCode(grant: Grant & { redirectUri: string; challenge: string; nonce: string | undefined }): string
  /**
   * Undefined unless code, redirect address and PKCE verifier belong together. A code that is used twice may be stolen,
   * so its second use also ends the tokens of the first.
   */
  takeCode(
    code: string,
    redirectUri: string,
    verifier: string,
  ): (Grant & { nonce: string | undefined; familyId: string }) | undefined
  giveRefreshToken(grant: Grant, familyId: string): string
  /**
   * Each refresh token works once. A later second use means that somebody has stolen it, so all tokens of this sign-in
   * end.
   */
  takeRefreshToken(token: string): (Grant & { familyId: string }) | undefined
  /** Ends the sign-in to which a refresh token belongs. */
  end(token: string): void
  /** Ends every refresh token of an account, or of all. */
  revoke(accountId?: string): void
}

const CODE_MS = 60_000
const REFRESH_MS = 30 * 24 * 3_600_000
/** A token may be used again for this long, because two tabs may refresh at once, or an answer may be lost. */
const REUSE_MS = 5000

const randomText = () => randomBytes(32).toString('base64url')
const digest = (text: string) => createHash('sha256').update(text).digest('base64url')

export function createGrants({ store, now }: { store: Store; now: () => number }): Grants {
  const refreshTokens = store.table<RefreshRecord>('refresh-tokens', ({ hash }) => hash)
  const codes = new Map<string, Code>()

  function endFamily(familyId: string) {
    refreshTokens.remove((record) => record.familyId === familyId)
  }

  return {
    giveCode(grant) {
      for (const [code, { expiresAt }] of codes) if (expiresAt < now()) codes.delete(code)
      const code = randomText()
      codes.set(code, { ...grant, expiresAt: now() + CODE_MS, familyId: randomText(), used: false })
      return code
    },
    takeCode(text, redirectUri, verifier) {
      const code = codes.get(text)
      if (!code) return undefined
      if (code.used) {
        endFamily(code.familyId)
        return undefined
      }
      code.used = true
      const matches = code.redirectUri === redirectUri && code.challenge === digest(verifier) && code.expiresAt >= now()
      return matches ? code : undefined
    },
    giveRefreshToken({ accountId, scope }, familyId) {
      refreshTokens.remove((record) => record.expiresAt < now())
      const token = randomText()
      refreshTokens.put({ hash: digest(token), familyId, accountId, scope, expiresAt: now() + REFRESH_MS })
      return token
    },
    takeRefreshToken(token) {
      const record = refreshTokens.get(digest(token))
      if (!record || record.expiresAt < now()) return undefined
      if (record.usedAt !== undefined && now() - record.usedAt > REUSE_MS) {
        endFamily(record.familyId)
        return undefined
      }
      refreshTokens.put({ usedAt: now(), ...record })
      return record
    },
    end(token) {
      const record = refreshTokens.get(digest(token))
      if (record) endFamily(record.familyId)
    },
    revoke(accountId) {
      refreshTokens.remove((record) => accountId === undefined || record.accountId === accountId)
    },
  }
}
