import type { People } from './people.ts'

/**
 * A name in a text, with the player whom it means. If the name later belongs to somebody else, the text still means
 * this player.
 */
export interface Named {
  /** In small letters. */
  name: string
  userId: string
}

const namesIn = (text = '') =>
  new Set(Array.from(text.matchAll(/@([\p{L}\p{Nd}_-]+)/gu), ([, name = '']) => name.toLowerCase()))

/**
 * The players whom a text names, to be stored with it. After an edit, names from `before` still mean the same players.
 */
export function whomNamedIn(
  people: People,
  text: string | undefined,
  before?: { text: string | undefined; named: readonly Named[] | undefined },
): readonly Named[] {
  const known = before && (before.named ?? whomNamedIn(people, before.text))
  const knownNames = namesIn(before?.text)
  return [...namesIn(text)].flatMap((name) => {
    const userId = knownNames.has(name) ? known?.find((each) => each.name === name)?.userId : people.idNamed(name)
    return userId ? { name, userId } : []
  })
}

/**
 * The players whom a text names, unless they have changed their name since. Old texts are stored without their players.
 */
export const mentionsIn = (people: People, text: string | undefined, named = whomNamedIn(people, text)) =>
  named.flatMap(({ name, userId }) => {
    const card = people.card(userId)
    return card?.displayName.toLowerCase() === name ? card : []
  })
