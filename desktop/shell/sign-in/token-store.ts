import { createHash } from 'node:crypto'
import { join } from 'node:path'
import { z } from 'zod'
import type { DesktopTokens } from '../../../shared/bridge/sign-in.ts'
import type { Secrets } from '../../runtime/runtime.ts'
import { createEncryptedRecord, type EncryptedRecord } from '../../runtime/system/encrypted-record.ts'

/** The signed-in user's tokens, for the host's own calls to the service and for the page's next start. */
export interface TokenStore extends EncryptedRecord<DesktopTokens> {
  /** Creates the encryption key beforehand, while the player is still signing in. */
  prepare(): Promise<void>
  accessToken(): string | undefined
  /** A key for the signed-in account in local files, which doesn't tell who it is. */
  accountKey(): string | undefined
  /** Aborts when the present player signs out, or another one signs in. */
  session(): AbortSignal
  /** A new token in place of one that the service refused. Undefined when none can be had. */
  renewed(refused: string): Promise<string | undefined>
}

const RENEWAL_MS = 20_000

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

export interface TokenStoreOptions {
  folder: string
  secrets: Secrets
  /** Asks whoever signs the player in for new tokens, which then come through `store`. */
  askForTokens?: () => void
}

export function createTokenStore({ folder, secrets, askForTokens }: TokenStoreOptions): TokenStore {
  const record = createEncryptedRecord({
    path: join(folder, 'kestova-auth.bin'),
    label: 'auth',
    what: 'tokens',
    validate: (value) => tokens.safeParse(value).data,
    secrets,
  })
  let session = new AbortController()
  let renewal: Promise<void> | undefined
  let onRenewed: (() => void) | undefined

  const accessToken = () => record.read()?.accessToken
  function accountKey() {
    const token = accessToken()
    return token === undefined ? undefined : accountKeyOf(token)
  }

  function endSession() {
    session.abort()
    session = new AbortController()
  }

  /** Waits for the next token. Gives up after a while, as the provider may be out of reach. */
  const nextToken = (ask: () => void) =>
    new Promise<void>((done) => {
      onRenewed = done
      setTimeout(done, RENEWAL_MS).unref()
      ask()
    })

  return {
    ...record,
    prepare: () => secrets.prepare(),
    accessToken,
    accountKey,
    session: () => session.signal,
    store(next) {
      const before = accessToken()
      if (before !== undefined && accountKeyOf(before) !== accountKeyOf(next.accessToken)) endSession()
      const isStored = record.store(next)
      if (next.accessToken !== before) onRenewed?.()
      return isStored
    },
    clear() {
      record.clear()
      endSession()
      onRenewed?.()
    },
    async renewed(refused) {
      if (accessToken() === refused && askForTokens)
        await (renewal ??= nextToken(askForTokens).finally(() => (renewal = undefined)))
      const token = accessToken()
      return token === refused ? undefined : token
    },
  }
}
