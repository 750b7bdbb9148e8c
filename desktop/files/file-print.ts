import { statSync, type Stats } from 'node:fs'
import { basename } from 'node:path'

/** Tells whether a file has changed, and recognises it after it was moved or renamed. */
export interface FilePrint {
  size: number
  /** Whole milliseconds. */
  mtimeMs: number
}

export function fingerprint(path: string): FilePrint | undefined {
  const stats = statSync(path, { throwIfNoEntry: false })
  return stats?.isFile() ? printOf(stats) : undefined
}

export const printOf = ({ size, mtimeMs }: Stats): FilePrint => ({ size, mtimeMs: Math.floor(mtimeMs) })

export const isSamePrint = (one: FilePrint | undefined, other: FilePrint | undefined): boolean =>
  one?.size === other?.size && one?.mtimeMs === other?.mtimeMs

const keyOf = ({ size, mtimeMs }: FilePrint) => `${size} ${mtimeMs}`

/**
 * Finds files that were moved or renamed, by their size and time; of several that match, one with the same name comes
 * first. Answers a map from the new path to the lost file.
 */
export function findMoved<Lost extends FilePrint & { path: string }>(
  lost: readonly Lost[],
  files: Iterable<{ path: string; size: number }>,
): Map<string, Lost> {
  const sizes = new Set(lost.map(({ size }) => size))
  const left = new Map<string, Lost[]>()
  for (const each of lost) left.set(keyOf(each), [...(left.get(keyOf(each)) ?? []), each])

  const found = new Map<string, Lost>()
  for (const { path, size } of files) {
    if (found.size === lost.length) break
    const print = sizes.has(size) ? fingerprint(path) : undefined
    const equal = (print && left.get(keyOf(print))) ?? []
    const match = equal.find((each) => basename(each.path) === basename(path)) ?? equal[0]
    if (!match) continue
    found.set(path, match)
    equal.splice(equal.indexOf(match), 1)
  }
  return found
}
