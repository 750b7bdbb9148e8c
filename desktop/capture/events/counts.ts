/** How often each of some things came; those that never came are missing. */
export type Counts<Name extends string = string> = Partial<Record<Name, number>>

/** Answers the new count. */
export function countUp<Name extends string>(counts: Counts<Name>, name: Name): number {
  const count = (counts[name] ?? 0) + 1
  counts[name] = count
  return count
}
