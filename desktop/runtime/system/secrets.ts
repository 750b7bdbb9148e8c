import { spawnSync } from 'node:child_process'
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { findProgram } from '../../processes/find-program.ts'
import type { Secrets } from '../runtime.ts'

/**
 * Encrypts for the signed-in user with a key that only this user's programs can get:
 * - Windows: a key file that the system itself encrypts for the user.
 * - Linux with a keyring (`secret-tool`): the keyring, which is locked while the user is signed out.
 * - elsewhere: a key file that only the user may read. It protects copies of the data folder (a backup, a synced or
 *   shared folder, a support archive) and keeps other users out; it cannot protect from a program that runs as the
 *   user, nor from someone who holds the whole disk.
 */
export interface SecretsOptions {
  /** Outside the folder that holds the encrypted files, so that the two are not copied together. */
  keyFile: string
  /** Lets a test see what happens on a machine that cannot encrypt. */
  isOff?: boolean
}

interface KeyPlace {
  /** First byte of everything that was encrypted with the key of this place. */
  readonly mark: number
  read(): Buffer | undefined
  write(key: Buffer): void
}

const KEY_BYTES = 32
const IV_BYTES = 12
const TAG_BYTES = 16
const PROGRAM_MS = 10_000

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
  writeFileSync(path, data, { mode: 0o600, flag: 'wx' }) // never over a key that something is encrypted with
}

const keyFilePlace = (path: string): KeyPlace => ({
  mark: 1,
  read: () => readOwnFile(path),
  write: (key) => writeOwnFile(path, key),
})

function keyringPlace(secretTool: string): KeyPlace {
  const attributes = ['application', 'kestova', 'purpose', 'local-secrets']
  const run = (args: string[], input?: string) =>
    spawnSync(secretTool, args, { input, encoding: 'utf8', timeout: PROGRAM_MS })
  return {
    mark: 2,
    read() {
      const { status, stdout } = run(['lookup', ...attributes])
      return status === 0 && stdout ? Buffer.from(stdout.trim(), 'base64') : undefined
    },
    write(key) {
      const { status } = run(['store', '--label', 'Kestova', ...attributes], key.toString('base64'))
      if (status !== 0) throw new Error('The keyring takes no key')
    },
  }
}

/** The key passes through the program's input and output; its command line, which others can read, never holds it. */
function convertOnWindows(operation: 'Protect' | 'Unprotect', data: Buffer) {
  const script = [
    'Add-Type -AssemblyName System.Security',
    '$data = [Convert]::FromBase64String([Console]::In.ReadToEnd())',
    `$result = [Security.Cryptography.ProtectedData]::${operation}($data, $null, 'CurrentUser')`,
    '[Console]::Out.Write([Convert]::ToBase64String($result))',
  ].join('; ')
  const { status, stdout } = spawnSync('powershell.exe', ['-NoProfile', '-NonInteractive', '-Command', script], {
    input: data.toString('base64'),
    encoding: 'utf8',
    timeout: PROGRAM_MS,
    windowsHide: true,
  })
  if (status !== 0) throw new Error(`Windows did not ${operation.toLowerCase()} the key`)
  return Buffer.from(stdout, 'base64')
}

function windowsPlace(path: string): KeyPlace {
  return {
    mark: 3,
    read() {
      const file = readOwnFile(path)
      return file && convertOnWindows('Unprotect', file)
    },
    write: (key) => writeOwnFile(path, convertOnWindows('Protect', key)),
  }
}

export function createSecrets({ keyFile, isOff = false }: SecretsOptions): Secrets {
  const keys = new Map<number, Buffer>()
  const secretTool =
    process.platform === 'linux' && process.env['DBUS_SESSION_BUS_ADDRESS'] && findProgram('secret-tool')
  const ownFile = process.platform === 'win32' ? windowsPlace(keyFile) : keyFilePlace(keyFile)
  /** The best place first. Older secrets may have been encrypted with the key of another one. */
  const places = secretTool ? [keyringPlace(secretTool), ownFile] : [ownFile]

  function readKey(place: KeyPlace) {
    const key = keys.get(place.mark) ?? place.read()
    if (key?.length !== KEY_BYTES) return undefined
    keys.set(place.mark, key)
    return key
  }

  function keyToWrite() {
    for (const place of places) {
      try {
        const known = readKey(place)
        if (known) return { mark: place.mark, key: known }
        place.write(randomBytes(KEY_BYTES))
        const key = readKey(place) // what it really keeps
        if (key) return { mark: place.mark, key }
      } catch (error) {
        console.warn('[secrets] no key from this place', error instanceof Error ? error.message : error)
      }
    }
    return undefined
  }

  return {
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
      const place = places.find(({ mark }) => mark === data[0])
      const key = isOff || !place ? undefined : readKey(place)
      if (!key) throw new Error('The key of this secret is gone')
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
