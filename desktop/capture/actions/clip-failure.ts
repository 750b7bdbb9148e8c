import type { FailureContext } from '../diagnostics/clip-diagnostics.ts'

/** Pressing the clip key when there is nothing to record is no failure of the program. */
export const isWorthReporting = (
  reason: string,
  { isInGame, isUncertain }: { isInGame: boolean; isUncertain: boolean },
) =>
  !['clipping-disabled', 'just-starting', 'nothing-seen'].includes(reason) &&
  (reason !== 'buffer-disarmed' || isInGame || isUncertain)

/** Reads each part of the state; one that cannot be read is left out. */
export function readContext(parts: Readonly<Record<string, () => unknown>>): FailureContext {
  return Object.fromEntries(
    Object.entries(parts).flatMap(([name, read]) => {
      try {
        const value = read()
        return value === undefined ? [] : [[name, value]]
      } catch {
        return []
      }
    }),
  )
}
