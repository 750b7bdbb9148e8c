import { createHash } from 'node:crypto'
import { join } from 'node:path'
import { z } from 'zod'
import type { DesktopTokens } from '../../../shared/bridge/sign-in.ts'
import type { Secrets } from '../../runtime/runtime.ts'
import { createEncryptedRecord, type EncryptedRecord } from '../../runtime/system/encrypted-record.ts'

/** The signed-in user's tokens, for the host's own calls to the service and for the page's next start. */
export interface TokenStore extends EncryptedRecord<DesktopTokens> {
  /** Has a key made for the tokens that a sign-in is about to bring. */
  prepare(): Promise<void>
  accessToken(): string | undefined
  /** Names the signed-in account in local files without telling who it is. */
  accountKey(): string | undefined
}

const tokens = z.object({ accessToken: z.string(), refreshToken: z.string().catch('') })
const claims = z.object({ sub: z.string().min(1) })

export function accountKeyOf(accessToken: string): string | undefined {
  const [, payload, signature] = accessToken.split('.')
  if (payload === undefined || signature === undefined) return undefined
  try {
    const { sub } = claims.parse(JSON.parse(Buffer.from(payload, 'base64url').toString()))
    return createHash('sha256').update(sub).digest('hex')
  } catch {
    return undefined // not every provider's tokens can be read
  }
}

export function createTokenStore({ folder, secrets }: { folder: string; secrets: Secrets }): TokenStore {
  const record = createEncryptedRecord({
    path: join(folder, 'kestova-auth.bin'),
    label: 'auth',
    what: 'tokens',
    validate: (value) => tokens.safeParse(value).data,
    secrets,
  })
  const accessToken = () => record.read()?.accessToken
  return {
    ...record,
    prepare: () => secrets.prepare(),
    accessToken,
    accountKey() {
      const token = accessToken()
      return token === undefined ? undefined : accountKeyOf(token)
    },
  }
}
