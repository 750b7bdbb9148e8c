import { rename } from 'node:fs/promises'
import { isLocked } from './move-file.ts'

/** Whoever writes a file lets others read it, but not move it: not even to where it is. */
export async function isBeingWritten(path: string): Promise<boolean> {
  try {
    await rename(path, path)
    return false
  } catch (error) {
    return isLocked(error)
  }
}
