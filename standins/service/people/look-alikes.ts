import unhomoglyph from 'unhomoglyph'
import { HOUSE_NAME, RESERVED_NAMES } from '../../../shared/display-name.ts'
import type { Player } from './records.ts'

/** As the library draws letters that look the same: a small m, too, is written as r and n. */
const draw = (text: string) => unhomoglyph(text.normalize('NFKD')).replace(/\uFE0F/g, '')

/** How a name looks, in whatever letters it is written. A capital may look like another letter than its small one. */
export const looksOf = (name: string): readonly string[] => [
  ...new Set([draw(name.toLowerCase()), draw(draw(name).toLowerCase())]),
]

const reserved = new Set([...RESERVED_NAMES].flatMap(looksOf))
const [house = ''] = looksOf(HOUSE_NAME)

/** Players would take it for one of the house's own names. */
export const areReserved = (looks: readonly string[]) =>
  looks.some((look) => reserved.has(look) || look.includes(house))

const drawn = new WeakMap<Player, readonly string[]>()
export function looksLike(player: Player, looks: readonly string[]) {
  const own = drawn.get(player) ?? looksOf(player.displayName)
  drawn.set(player, own)
  return own.some((look) => looks.includes(look))
}
