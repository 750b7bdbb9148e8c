import { nameKeyOf } from '../../../shared/game-title.ts'

/** Names under which captures of no game are kept. */
const NO_GAMES = ['Desktop', 'Unknown', 'Kestova']

/** One key for all ways to write a game's name: "Rocket-League" and "rocket league" are one game. */
export function normalizeGameName(name: string): string {
  return nameKeyOf(name) || name.trim().toLowerCase()
}

const noGameNames = new Set(NO_GAMES.map(normalizeGameName))

export const isRealGameName = (name: string | null | undefined): name is string =>
  Boolean(name?.trim()) && !noGameNames.has(normalizeGameName(name ?? ''))
