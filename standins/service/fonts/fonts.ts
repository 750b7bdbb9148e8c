/*
 * Stores uploaded fonts and finds them by owner, so that callers needn't compare owners
 * themselves.
 */
import type { Store } from '../data/store.ts'
import { notFound } from '../http/refusal.ts'
import type { Font } from './records.ts'

export type Fonts = ReturnType<typeof createFonts>

/** The fonts that players have uploaded. Only their owner may use them, because licences are personal. */
export function createFonts(store: Store) {
  const fonts = store.table<Font>('fonts', ({ id }) => id)

  // A foreign font gives the same result as a missing one, so ownOne doesn't reveal that the id
  // exists.
  function findOwn(userId: string, id: string) {
    const font = fonts.get(id)
    return font?.ownerId === userId ? font : undefined
  }

  return {
    ownedBy: (userId: string) => fonts.filter(({ ownerId }) => ownerId === userId),
    findOwn,
    ownOne(userId: string, id: string) {
      const font = findOwn(userId, id)
      if (!font) throw notFound('font')
      return font
    },
    add: (font: Font) => fonts.put(font),
    // Compares objects, not ids, so it needs the very row that the table holds now. A copy, or a
    // row replaced meanwhile, removes nothing.
    remove: (font: Font) => void fonts.remove((each) => each === font),
  }
}
