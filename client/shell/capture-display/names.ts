const UNTITLED = 'Untitled'

/** Names under which captures of no game are kept. */
const NO_GAMES = ['Desktop', 'Unknown', 'Kestova']

const isMeaningfulTitle = (title: string) => title !== '' && title !== UNTITLED

/** The title that a player gave, or nothing. */
export function displayTitle(title: string | null | undefined): string | undefined {
  const trimmed = title?.trim() ?? ''
  return isMeaningfulTitle(trimmed) ? trimmed : undefined
}

/** One key for all ways to write a game's name: "Rocket-League" and "rocket league" are one game. */
export function gameKey(name: string): string {
  const key = name.toLowerCase().replace(/[^\p{L}\p{N}]+/gu, '')
  return key || name.trim().toLowerCase()
}

const noGameKeys = new Set(NO_GAMES.map(gameKey))

export const isMeaningfulGame = (name: string | null | undefined): name is string =>
  Boolean(name?.trim()) && !noGameKeys.has(gameKey(name ?? ''))
