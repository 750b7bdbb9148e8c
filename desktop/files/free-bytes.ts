import { statfsSync } from 'node:fs'
import { messageOf } from '../../shared/message-of.ts'

/** What the player may still write to the disk of a folder; undefined when it cannot be asked. */
export function freeBytesOf(folder: string): number | undefined {
  try {
    const { bavail, bsize } = statfsSync(folder)
    return bavail * bsize
  } catch {
    return undefined
  }
}

/** Whether something has failed for want of room, be it a write of ours or of another program. */
export const isDiskFull = (error: unknown) => /ENOSPC|No space left on device/.test(messageOf(error))

export const hasRoomFor = (bytes: number, folder: string) => (freeBytesOf(folder) ?? Infinity) >= bytes
