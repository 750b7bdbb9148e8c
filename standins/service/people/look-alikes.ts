import unhomoglyph from 'unhomoglyph'
import { HOUSE_NAME, isOfficialTag, OFFICIAL_WORDS, readingsOf, RESERVED_NAMES } from '../../../shared/display-name.ts'
import type { Player } from './records.ts'

/** Replaces letters by others that look the same. The library even turns "m" into "rn". */
const draw = (text: string) => unhomoglyph(text.normalize('NFKD')).replace(/\uFE0F/g, '')

/** Lets a capital I in a word of another alphabet stay an i, though it looks like an l. */
const readCapital = (letter: string) => (draw(letter) === 'l' ? letter : draw(letter)).toLowerCase()

/**
 * What a name may look like, whatever alphabets its letters come from. Capitals may look like other letters than small
 * ones do, so there can be several.
 */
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

/** Whether players would take the name for an official one. */
export const looksReserved = (name: string) => looksOfficial(name) || looksOf(name).some((look) => reserved.has(look))

/** Whether players would take somebody with this tag for staff. */
export const isTagReserved = (label: string) => isOfficialTag(label, looksOfficial)

const drawn = new WeakMap<Player, readonly string[]>()
export function looksLike(player: Player, looks: readonly string[]) {
  const own = drawn.get(player) ?? looksOf(player.displayName)
  drawn.set(player, own)
  return own.some((look) => looks.includes(look))
}
