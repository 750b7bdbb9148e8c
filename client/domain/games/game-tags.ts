import type { GameDetails } from './game-details.ts'

const words = (text: string | null) => (text ?? '').split(',').flatMap((word) => word.trim() || [])

/** All that a game is filed under, each once however it is spelled: "CoOp" is "Co-op". */
export function gameTags({ kestovaTags, themes, genres }: Pick<GameDetails, 'kestovaTags' | 'themes' | 'genres'>) {
  const tags = [kestovaTags, themes, genres].flatMap(words)
  const keys = tags.map((tag) => tag.toLowerCase().replaceAll(/[\s-]/g, ''))
  return tags.filter((_, index) => keys.indexOf(keys[index] ?? '') === index)
}
