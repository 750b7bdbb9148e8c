import { statSync, type Stats } from 'node:fs'
import { basename } from 'node:path'

/** What tells that a file has changed, and finds it again under another name. */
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
 * Finds files that were moved or renamed among those that are there: the ones of the same size and time. Of several
 * equal ones the same name counts first. Answers what was lost by where it is now.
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
