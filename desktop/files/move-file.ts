import { constants, copyFile, mkdir, rename } from 'node:fs/promises'
import { dirname } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'

const WAITS_MS = [0, 30, 60, 100, 150]
const LOCKED = new Set(['EBUSY', 'EPERM', 'EACCES'])

/** Tries again while another program, such as a virus scanner, holds the file for a moment. */
export async function whileLocked<T>(attempt: () => Promise<T>): Promise<T> {
  let failure: unknown
  for (const pause of WAITS_MS) {
    await wait(pause)
    try {
      return await attempt()
    } catch (error) {
      failure = error
      if (!isLocked(error)) break
    }
  }
  throw failure
}

/** The same where nothing else may happen meanwhile: the whole program waits. */
export function whileLockedSync<T>(attempt: () => T): T {
  for (const pause of WAITS_MS.slice(1)) {
    try {
      return attempt()
    } catch (error) {
      if (!isLocked(error)) throw error
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, pause)
    }
  }
  return attempt()
}

export const isLocked = (error: unknown) => LOCKED.has((error as NodeJS.ErrnoException).code ?? '')

/** Moves a file within its drive, making the folder that it goes to. */
export const moveFile = (from: string, to: string): Promise<void> =>
  whileLocked(async () => {
    await mkdir(dirname(to), { recursive: true })
    await rename(from, to)
  })

/** Copies a file, making the folder that it goes to. Where the disk can, both share their bytes. */
export async function copyBytes(from: string, to: string): Promise<void> {
  await mkdir(dirname(to), { recursive: true })
  await copyFile(from, to, constants.COPYFILE_FICLONE)
}
