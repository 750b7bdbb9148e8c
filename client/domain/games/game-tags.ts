import type { Game } from './game.ts'

/** What stands between the commas of a game's tags, themes or genres. */
export const tagList = (text: string | null | undefined) => (text ?? '').split(',').flatMap((word) => word.trim() || [])

/** All that a game is filed under, each once however it is spelled: "CoOp" is "Co-op". */
export function gameTags({ kestovaTags, themes, genres }: Game) {
  const tags = [kestovaTags, themes, genres].flatMap(tagList)
  const keys = tags.map((tag) => tag.toLowerCase().replaceAll(/[\s-]/g, ''))
  return tags.filter((_, index) => keys.indexOf(keys[index] ?? '') === index)
}
