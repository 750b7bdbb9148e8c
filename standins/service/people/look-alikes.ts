import unhomoglyph from 'unhomoglyph'
import { HOUSE_NAME, isOfficialTag, OFFICIAL_WORDS, readingsOf, RESERVED_NAMES } from '../../../shared/display-name.ts'
import type { Player } from './records.ts'

/** As the library draws letters that look the same: a small m, too, is written as r and n. */
const draw = (text: string) => unhomoglyph(text.normalize('NFKD')).replace(/\uFE0F/g, '')

/** A capital i among the capitals of another alphabet is read as an i, though it is drawn as an l. */
const readCapital = (letter: string) => (draw(letter) === 'l' ? letter : draw(letter)).toLowerCase()

/** How a name looks, in whatever letters it is written. A capital may look like another letter than its small one. */
export const looksOf = (name: string): readonly string[] => [
  ...new Set([name.toLowerCase(), draw(name).toLowerCase(), [...name].map(readCapital).join('')].map(draw)),
]

const reserved = new Set([...RESERVED_NAMES].flatMap(looksOf))
const [house = ''] = looksOf(HOUSE_NAME)

const official = new Set(OFFICIAL_WORDS.flatMap(looksOf))

const looksOfficial = (word: string) =>
  readingsOf(word)
    .flatMap(looksOf)
    .some((look) => official.has(look) || look.includes(house))

/** Players would take it for one of the house's own names. */
export const looksReserved = (name: string) => looksOfficial(name) || looksOf(name).some((look) => reserved.has(look))

/** Players would take whoever wears it for staff. */
export const isTagReserved = (label: string) => isOfficialTag(label, looksOfficial)

const drawn = new WeakMap<Player, readonly string[]>()
export function looksLike(player: Player, looks: readonly string[]) {
  const own = drawn.get(player) ?? looksOf(player.displayName)
  drawn.set(player, own)
  return own.some((look) => looks.includes(look))
}
