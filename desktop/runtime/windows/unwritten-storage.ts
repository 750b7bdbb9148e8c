import { join } from 'node:path'
import { z } from 'zod'
import { createJsonFile } from '../../files/json-file.ts'

/** By key; null for what was removed. */
const storageChanges = z.record(z.string(), z.string().nullable()).catch({})
type StorageChanges = z.infer<typeof storageChanges>

/**
 * What the pages have changed in their local storage since the browser started. The browser itself writes that to the
 * disk only seconds or even minutes later, and would lose it in a crash: drafts, for example.
 */
export interface UnwrittenStorage {
  /** A browser starts, perhaps after a crash. */
  begin(): void
  /** What a crash has taken. Empty once the first page after it has put it back. */
  readonly lost: StorageChanges
  putBack(): void
  note(change: StorageChanges): void
  /** The browser has ended in order, and so has written everything. */
  written(): Promise<unknown>
}

export function createUnwrittenStorage(userData: string): UnwrittenStorage {
  const file = createJsonFile<StorageChanges>({
    path: join(userData, 'unwritten-page-storage.json'),
    parse: (stored) => storageChanges.parse(stored),
    empty: () => ({}),
    warn: (message, error) => console.warn(`[runtime] ${message}`, error),
  })
  let changes: StorageChanges | undefined
  let lost: StorageChanges = {}

  return {
    begin: () => void (lost = changes ??= file.current),
    get lost() {
      return lost
    },
    putBack: () => void (lost = {}),
    note(change) {
      changes = { ...changes, ...change }
      void file.write(changes)
    },
    written: () => file.write({}),
  }
}
