import { open, rename, rm } from 'node:fs/promises'
import { whileLocked } from './move-file.ts'
import { pathWithEnding } from './name-length.ts'

/** Waits until a file is on the disk itself: a moved one could else turn out empty after a power cut. */
export async function flushFile(path: string): Promise<void> {
  const file = await open(path, 'r+')
  try {
    await file.sync()
  } finally {
    await file.close()
  }
}

/**
 * Puts new content in a file's place: written beside it, flushed to the disk, then moved over it. Whoever reads the
 * file, even after a power cut, finds the old content or the new one, never a part.
 */
export async function replaceFile(path: string, content: string | Uint8Array): Promise<void> {
  const work = pathWithEnding(path, '.tmp')
  try {
    const file = await open(work, 'w')
    try {
      await file.writeFile(content)
      await file.sync()
    } finally {
      await file.close()
    }
    await whileLocked(() => rename(work, path), { isPatient: true })
  } catch (error) {
    await rm(work, { force: true })
    throw error
  }
}
