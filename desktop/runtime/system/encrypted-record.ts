import { existsSync, mkdirSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { isLocked, whileLockedSync } from '../../files/move-file.ts'
import type { Secrets } from '../runtime.ts'

/** One record of secrets in a file that only this user of this machine can read. */
export interface EncryptedRecord<T> {
  /** Also undefined while the user's keyring is locked. */
  read(): T | undefined
  /** The same, once the keyring has answered. */
  open(): Promise<T | undefined>
  /** False when it could not be kept; the file is then as before. */
  store(record: T): boolean
  clear(): void
  exists(): boolean
}

const writtenAt = (file: string) => statSync(file, { throwIfNoEntry: false })?.mtimeMs ?? 0

/**
 * All writing is synchronous, so that a late write never brings back what was cleared. `label` is the area tag of its
 * log lines, `what` the word for its content.
 */
export function createEncryptedRecord<T>({
  path,
  label,
  what,
  validate,
  secrets,
}: {
  path: string
  label: string
  what: string
  validate: (value: unknown) => T | undefined
  secrets: Secrets
}): EncryptedRecord<T> {
  const work = `${path}.tmp`
  /** Stands for a record that was cleared while another program held its file. One that is stored later counts. */
  const cleared = `${path}.cleared`
  const exists = () => existsSync(path) && writtenAt(path) >= writtenAt(cleared)

  function replace(content: Uint8Array) {
    const ownOnly = { mode: 0o600, flush: true }
    writeFileSync(work, content, ownOnly)
    try {
      whileLockedSync(() => renameSync(work, path))
    } catch (error) {
      if (!isLocked(error)) throw error
      // A virus scanner may hold the new file for seconds, in which the player would count as signed out.
      writeFileSync(path, content, ownOnly)
    }
  }

  function read() {
    if (!exists()) return undefined
    try {
      const text = secrets.decrypt(readFileSync(path))
      return text === undefined ? undefined : validate(JSON.parse(text))
    } catch (error) {
      console.warn(`[${label}] failed to read stored ${what}`, error)
      return undefined
    }
  }

  function clear() {
    try {
      for (const file of [path, work, cleared]) whileLockedSync(() => rmSync(file, { force: true }))
    } catch (error) {
      console.warn(`[${label}] failed to remove stored ${what}`, error)
      if (existsSync(path)) writeFileSync(cleared, '')
    }
  }

  return {
    exists,
    read,
    async open() {
      if (exists()) await secrets.prepare(readFileSync(path))
      else clear()
      return read()
    },
    store(record) {
      if (!secrets.isAvailable()) {
        console.warn(`[${label}] this machine cannot encrypt: the ${what} are not kept`)
        return false
      }
      try {
        mkdirSync(dirname(path), { recursive: true })
        replace(secrets.encrypt(JSON.stringify(record)))
        return true
      } catch (error) {
        console.warn(`[${label}] failed to persist ${what}`, error)
        rmSync(work, { force: true })
        return false
      }
    },
    clear,
  }
}
