import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { messageOf } from '../../../shared/message-of.ts'
import { findProgram } from '../../processes/find-program.ts'
import type { Secrets } from '../runtime.ts'
import { askKeyring } from './keyring.ts'
import type { UserEncryption } from './user-encryption.ts'

/**
 * Encrypts for the signed-in user with a key that only this user's programs can get:
 * - Windows: a key file that the system itself encrypts for the user.
 * - Linux with a keyring (`secret-tool`): the keyring, which is locked while the user is signed out.
 * - elsewhere, and while the keyring gives no key: a key file that only the user may read. It protects copies of the
 *   data folder (a backup, a synced or shared folder, a support archive) and keeps other users out; it cannot protect
 *   from a program that runs as the user, nor from someone who holds the whole disk.
 */
export interface SecretsOptions {
  /** Outside the folder that holds the encrypted files, so that the two are not copied together. */
  keyFile: string
  /** Encrypts the key file too, where the system can. */
  userEncryption?: UserEncryption | undefined
  /** Lets a test see what happens on a machine that cannot encrypt. */
  isOff?: boolean
}

interface KeyFile {
  /** The first byte of everything that is encrypted with this key, to find the key again. */
  readonly mark: number
  read(): Buffer | undefined
  write(key: Buffer): void
}

/** Marks secrets whose key is in the keyring. */
const KEYRING_MARK = 2
const KEY_BYTES = 32
const IV_BYTES = 12
const TAG_BYTES = 16

function readOwnFile(path: string) {
  try {
    return readFileSync(path)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return undefined
    throw error
  }
}

function writeOwnFile(path: string, data: Uint8Array) {
  mkdirSync(dirname(path), { recursive: true, mode: 0o700 })
  writeFileSync(path, data, { mode: 0o600, flag: 'wx' }) // never replaces a key: something may be encrypted with it
}

const keyFileAt = (path: string, userEncryption: UserEncryption | undefined): KeyFile => ({
  mark: userEncryption ? 3 : 1,
  read() {
    const data = readOwnFile(path)
    return data && userEncryption ? userEncryption.decrypt(data) : data
  },
  write: (key) => writeOwnFile(path, userEncryption?.encrypt(key) ?? key),
})

export function createSecrets({ keyFile, userEncryption, isOff = false }: SecretsOptions): Secrets {
  const file = keyFileAt(keyFile, userEncryption)
  const secretTool = process.env['DBUS_SESSION_BUS_ADDRESS'] && findProgram('secret-tool')
  const keys = new Map<number, Buffer>()
  /** After one failure the key file isn't tried again. */
  let isFileRefused = false
  let asked: Promise<void> | undefined

  const take = (mark: number, key: Buffer | undefined) => {
    if (key?.length === KEY_BYTES) keys.set(mark, key)
  }

  async function askOnce(tool: string) {
    const noteFile = `${keyFile}.in-keyring`
    const hasKey = existsSync(noteFile)
    take(KEYRING_MARK, await askKeyring(tool, { hasKey, newKey: () => randomBytes(KEY_BYTES) }))
    if (!hasKey && keys.has(KEYRING_MARK)) writeOwnFile(noteFile, Buffer.of())
  }

  function keyOfFile({ mayMakeKey }: { mayMakeKey: boolean }) {
    if (keys.has(file.mark) || isFileRefused) return keys.get(file.mark)
    try {
      take(file.mark, file.read())
      if (!keys.has(file.mark) && mayMakeKey) {
        file.write(randomBytes(KEY_BYTES))
        take(file.mark, file.read()) // what it really keeps
      }
    } catch (error) {
      isFileRefused = true
      console.warn('[secrets] the key file gives no key:', messageOf(error))
    }
    return keys.get(file.mark)
  }

  function keyToWrite() {
    const key = keys.get(KEYRING_MARK)
    if (key) return { mark: KEYRING_MARK, key }
    const ofFile = keyOfFile({ mayMakeKey: true })
    return ofFile && { mark: file.mark, key: ofFile }
  }

  return {
    async prepare(data) {
      if (!secretTool || isOff) return
      asked ??= askOnce(secretTool).catch((error: unknown) => console.warn('[secrets]', messageOf(error)))
      if (!data || data[0] === KEYRING_MARK) await asked
    },
    isAvailable: () => !isOff && keyToWrite() !== undefined,
    encrypt(text) {
      const found = isOff ? undefined : keyToWrite()
      if (!found) throw new Error('This machine cannot encrypt')
      const iv = randomBytes(IV_BYTES)
      const cipher = createCipheriv('aes-256-gcm', found.key, iv)
      const data = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()])
      return Buffer.concat([Buffer.of(found.mark), iv, cipher.getAuthTag(), data])
    },
    decrypt(data) {
      if (isOff) return undefined
      const key = data[0] === file.mark ? keyOfFile({ mayMakeKey: false }) : keys.get(data[0] ?? 0)
      if (!key && data[0] === KEYRING_MARK) return undefined
      if (!key) throw new Error('there is no key for it')
      const [iv, tag, text] = [
        data.subarray(1, 1 + IV_BYTES),
        data.subarray(1 + IV_BYTES, 1 + IV_BYTES + TAG_BYTES),
        data.subarray(1 + IV_BYTES + TAG_BYTES),
      ]
      const decipher = createDecipheriv('aes-256-gcm', key, iv)
      decipher.setAuthTag(tag)
      return Buffer.concat([decipher.update(text), decipher.final()]).toString('utf8')
    },
  }
}
