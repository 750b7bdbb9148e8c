import { nameKeyOf } from '../../../shared/game-title.ts'

export { isRealGameName } from '../../../shared/game-title.ts'

/** One key for all ways to write a game's name: "Rocket-League" and "rocket league" are one game. */
export function normalizeGameName(name: string): string {
  return nameKeyOf(name) || name.trim().toLowerCase()
}
