const UNTITLED = 'Untitled'

/** Letters of a title that a player may give. */
export const MAX_TITLE_LENGTH = 200

const isMeaningfulTitle = (title: string) => title !== '' && title !== UNTITLED

/** The title that a player gave, or nothing. */
export function clipDisplayTitle(title: string | null | undefined): string | undefined {
  const trimmed = title?.trim() ?? ''
  return isMeaningfulTitle(trimmed) ? trimmed : undefined
}

/** Titles of automatic clips begin with the game's name: "Halo - Ace". */
export function titleWithoutGame(title: string, game: string): string {
  const start = `${game} - `
  return title.startsWith(start) ? title.slice(start.length) : title
}
