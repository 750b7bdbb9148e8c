import koffi from 'koffi'

const getDrives = koffi.load('kernel32.dll').func('uint32_t GetLogicalDrives()')

/** Touches none of the drives: one that the network has lost would hold up the whole program for many seconds. */
export function listDrives(): string[] {
  const known = getDrives() as number
  return Array.from('ABCDEFGHIJKLMNOPQRSTUVWXYZ', (letter) => `${letter}:\\`).filter((_, bit) => known & (1 << bit))
}
