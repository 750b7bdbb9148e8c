import { existsSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import type { Secrets } from '../runtime/runtime.ts'

/** One record of secrets in a file that only this user of this machine can read. */
export interface EncryptedRecord<T> {
  read(): T | undefined
  /** False when it could not be kept; the file is then as before. */
  store(record: T): boolean
  clear(): void
  exists(): boolean
}

/**
 * All of it is synchronous, so that a late write never brings back what was cleared. `label` is the area tag of its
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

  return {
    exists: () => existsSync(path),
    read() {
      if (!existsSync(path) || !secrets.isAvailable()) return undefined
      try {
        return validate(JSON.parse(secrets.decrypt(readFileSync(path))))
      } catch (error) {
        console.warn(`[${label}] failed to read stored ${what}`, error)
        return undefined
      }
    },
    store(record) {
      if (!secrets.isAvailable()) {
        console.warn(`[${label}] this machine cannot encrypt: the ${what} are not kept`)
        return false
      }
      try {
        mkdirSync(dirname(path), { recursive: true })
        writeFileSync(work, secrets.encrypt(JSON.stringify(record)), { mode: 0o600, flush: true })
        renameSync(work, path)
        return true
      } catch (error) {
        console.warn(`[${label}] failed to persist ${what}`, error)
        rmSync(work, { force: true })
        return false
      }
    },
    clear() {
      rmSync(path, { force: true })
      rmSync(work, { force: true })
    },
  }
}
