import type { People } from './people.ts'

/** Whom a name in a text means. Another player may have it later. */
export interface Named {
  /** In small letters. */
  name: string
  userId: string
}

const namesIn = (text = '') =>
  new Set(Array.from(text.matchAll(/@([\p{L}\p{Nd}_-]+)/gu), ([, name = '']) => name.toLowerCase()))

/** Whom a text names, to be kept with it. Names that stood there `before` an edit mean whom they meant. */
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

/** The players whom a text names, as long as they go by that name. Old texts were kept without whom they mean. */
export const mentionsIn = (people: People, text: string | undefined, named = whomNamedIn(people, text)) =>
  named.flatMap(({ name, userId }) => {
    const card = people.card(userId)
    return card?.displayName.toLowerCase() === name ? card : []
  })
