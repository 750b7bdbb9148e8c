import { constants, copyFile, rename, unlink } from 'node:fs/promises'
import { dirname } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { makeFolder } from './folders.ts'
import { workFileOf } from './video-names.ts'

const WAITS_MS = [0, 30, 60, 100, 150]
/** Another minute, for what must not be lost. */
const LONG_WAITS_MS = [...WAITS_MS, ...Array.from({ length: 120 }, () => 500)]
const LOCKED = new Set(['EBUSY', 'EPERM', 'EACCES'])

interface Patience {
  /** Goes on trying for a minute: scanners may take seconds, and a cloud's program holds a large file until it is sent. */
  isPatient?: boolean
}

/** Tries again while another program, such as a virus scanner, holds the file for a moment. */
export async function whileLocked<T>(attempt: () => Promise<T>, { isPatient = false }: Patience = {}): Promise<T> {
  let failure: unknown
  for (const pause of isPatient ? LONG_WAITS_MS : WAITS_MS) {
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

/**
 * The same without `await`: it blocks the whole program, so it is only for moves during which nothing else may happen.
 */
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
export const moveFile = (from: string, to: string, patience?: Patience): Promise<void> =>
  whileLocked(async () => {
    await makeFolder(dirname(to))
    await rename(from, to)
  }, patience)

/** Moves a finished film to where it is kept, also on another drive, however long others hold it. */
export async function moveFilm(from: string, to: string, patience: Patience = { isPatient: true }): Promise<void> {
  try {
    await moveFile(from, to, patience)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EXDEV') throw error
    const copy = workFileOf(to)
    await copyBytes(from, copy)
    await moveFile(copy, to, patience)
    await discardFile(from)
  }
}

/** Deletes a file that nobody needs any more. While others hold it, that goes on by itself. */
export async function discardFile(path: string): Promise<void> {
  const discard = () =>
    unlink(path).catch((error: NodeJS.ErrnoException) => {
      if (error.code !== 'ENOENT') throw error
    })
  await discard().catch(() => {
    whileLocked(discard, { isPatient: true }).catch((error: unknown) =>
      console.warn(`[files] ${path} could not be deleted`, error),
    )
  })
}

/** Copies a file, making the folder that it goes to. Where the disk can, both share their bytes. */
export async function copyBytes(from: string, to: string): Promise<void> {
  await makeFolder(dirname(to))
  await copyFile(from, to, constants.COPYFILE_FICLONE)
}
