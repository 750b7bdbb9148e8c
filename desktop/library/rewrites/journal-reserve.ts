import { randomBytes } from 'node:crypto'
import { statSync } from 'node:fs'
import { mkdir, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { hasRoomFor } from '../../files/free-bytes.ts'

/** More than any journal needs. */
const RESERVE_BYTES = 2 ** 20

export const reserveIn = (folder: string) => join(folder, 'reserve')

/**
 * A file that holds room on the disk. An edit can then be written down even when no byte is free, such as the return to
 * a clip's original, which makes room itself.
 */
export interface JournalReserve {
  /** Takes the room, if there is any and it isn't taken yet. */
  fill(): Promise<void>
  /** Gives the room up; false when there was none. */
  release(): Promise<boolean>
}

export function createJournalReserve(folder: string): JournalReserve {
  const path = reserveIn(folder)
  const sizeNow = () => statSync(path, { throwIfNoEntry: false })?.size ?? 0
  return {
    async fill() {
      // A vain try would take the last bytes from whoever else is writing just then.
      if (sizeNow() === RESERVE_BYTES || !hasRoomFor(RESERVE_BYTES, folder)) return
      try {
        await mkdir(folder, { recursive: true })
        await writeFile(path, randomBytes(RESERVE_BYTES)) // some disks store zeros without taking room for them
      } catch {
        await rm(path, { force: true }).catch(() => {}) // no room now; the next scan tries again
      }
    },
    async release() {
      const isThere = sizeNow() > 0
      await rm(path, { force: true })
      return isThere
    },
  }
}
