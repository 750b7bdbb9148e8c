/*
 * Signs and checks the service's tokens, JSON Web Tokens with an RSA signature. createTokens loads
 * or makes the key once, and sign and check share it together with expiredUpTo, the moment up to
 * which issued tokens no longer count. The audience claim keeps the kinds of token apart: check
 * refuses one that was signed for another use.
 */
import {
  createPrivateKey,
  createPublicKey,
  createSign,
  createVerify,
  generateKeyPairSync,
  randomUUID,
  type JsonWebKey,
  type KeyObject,
} from 'node:crypto'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { writeWhole } from '../data/table.ts'
import { Refusal } from '../http/refusal.ts'
import { AUDIENCE, CLIENT_ID } from '../settings.ts'
import type { Grant } from './grants.ts'

export interface AccessClaims {
  readonly sub: string
  readonly scope: string
}

export interface Tokens {
  /** A signed token (RS256) that ends after `seconds`. */
  sign(claims: Readonly<Record<string, unknown>>, seconds: number): string
  /** A token for the service's API. */
  signAccess(grant: Grant, seconds: number): string
  /** The claims of a valid token for this audience; throws a 401 for any other text. */
  check(token: string, audience: string): AccessClaims
  publicKeys(): { keys: JsonWebKey[] }
  /** Ends every token given out so far. */
  expireAll(): void
}

interface TokenOptions {
  folder: string
  issuer: string
  now: () => number
}

const encode = (value: unknown) => Buffer.from(JSON.stringify(value)).toString('base64url')

export function createTokens({ folder, issuer, now }: TokenOptions): Tokens {
  const privateKey = loadKey(join(folder, 'signing-key.pem'))
  const publicKey = createPublicKey(privateKey)
  const keyId = 'kestova-local-1'
  // In milliseconds, like now(). Tokens issued at or before this moment are refused.
  let expiredUpTo = 0

  function sign(claims: Readonly<Record<string, unknown>>, seconds: number) {
    // A token signed in the same millisecond as expireAll must still work: after expireAll at
    // 5000, one signed at 5000 counts as issued at 5001.
    const issuedAt = Math.max(now(), expiredUpTo + 1)
    // iat has whole seconds only, too coarse for expireAll, hence issuedAtMs. The caller's claims
    // come last and would replace these.
    const payload = {
      iss: issuer,
      iat: Math.floor(issuedAt / 1000),
      exp: Math.floor(issuedAt / 1000) + seconds,
      jti: randomUUID(),
      issuedAtMs: issuedAt,
      ...claims,
    }
    const content = `${encode({ alg: 'RS256', typ: 'JWT', kid: keyId })}.${encode(payload)}`
    return `${content}.${createSign('RSA-SHA256').update(content).sign(privateKey, 'base64url')}`
  }

  function check(token: string, audience: string): AccessClaims {
    const [header, payload, signature] = token.split('.')
    // The signature is checked before the payload is parsed, and always as RS256, whatever the
    // header says.
    const signed =
      header &&
      payload &&
      signature &&
      createVerify('RSA-SHA256').update(`${header}.${payload}`).verify(publicKey, signature, 'base64url')
    if (!signed) throw new Refusal(401, 'BAD_TOKEN', 'The token is not valid')
    const claims = JSON.parse(Buffer.from(payload, 'base64url').toString('utf8'))
    if (claims.aud !== audience) {
      throw new Refusal(401, 'BAD_TOKEN', 'The token is for another service')
    }
    if (claims.exp * 1000 <= now() || claims.issuedAtMs <= expiredUpTo) {
      throw new Refusal(401, 'TOKEN_EXPIRED', 'The token has expired')
    }
    return { sub: claims.sub, scope: claims.scope }
  }

  return {
    sign,
    signAccess: ({ accountId, scope }, seconds) =>
      sign({ aud: AUDIENCE, azp: CLIENT_ID, sub: accountId, scope }, seconds),
    check,
    // The key ID matches the one in each token's header, by which clients find the key.
    publicKeys: () => ({ keys: [{ ...publicKey.export({ format: 'jwk' }), kid: keyId, use: 'sig', alg: 'RS256' }] }),
    expireAll() {
      expiredUpTo = now()
    },
  }
}

/** Each copy of the service signs with its own key, made at the first start or when the stored one is damaged. */
function loadKey(path: string): KeyObject {
  // A missing file and an unreadable one both lead to a new key. Tokens signed with a lost key
  // then fail their check.
  try {
    if (existsSync(path)) return createPrivateKey(readFileSync(path, 'utf8'))
  } catch (error) {
    console.warn('[service] the key that signs tokens was damaged, so there is a new one:', error)
  }
  const { privateKey } = generateKeyPairSync('rsa', { modulusLength: 2048 })
  // Stored so that the next start finds the same key; mode 0o600 lets only the file's owner read
  // it.
  writeWhole(path, privateKey.export({ type: 'pkcs8', format: 'pem' }), 0o600)
  return privateKey
}
