import { statfsSync } from 'node:fs'

/** What the player may still write to the disk of a folder; undefined when it cannot be asked. */
export function freeBytesOf(folder: string): number | undefined {
  try {
    const { bavail, bsize } = statfsSync(folder)
    return bavail * bsize
  } catch {
    return undefined
  }
}

export const hasRoomFor = (bytes: number, folder: string) => (freeBytesOf(folder) ?? Infinity) >= bytes
