import unhomoglyph from 'unhomoglyph'
import { HOUSE_NAME, isOfficialTag, OFFICIAL_WORDS, readingsOf, RESERVED_NAMES } from '../../../shared/display-name.ts'
import type { Player } from './records.ts'

/**
 * Letters that the library leaves: small ones in the shape of capitals, as many Cyrillic ones have it, those that players
 * like to write in place of A, E, N and R, and upright strokes.
 */
const LEFT_LETTERS = 'ᴀʙᴅᴇꜰɢʜᴊĸʟʍɴᴘʀᴛɅΞИЯ꣎।၊│❘❙❚⎸⎹ꟾ丨⏐▏꩝'
const THEIR_LETTERS = 'abdefghjklmnprtaenrllllllllllllll'
/** Where letters from A to Z in circles, squares and flags begin. */
const BOXED_A = [0x1f150, 0x1f170, 0x1f1e6]
/** A Cyrillic letter that the library takes for an i. */
const CYRILLIC_L = '\u04CF'

function readShape(letter: string) {
  const code = letter.codePointAt(0) ?? 0
  const first = BOXED_A.find((start) => code >= start && code < start + 26)
  return first ? String.fromCodePoint(code - first + 97) : (THEIR_LETTERS[LEFT_LETTERS.indexOf(letter)] ?? letter)
}

/** Replaces letters by others that look the same. The library even turns "m" into "rn". */
const draw = (text: string) =>
  unhomoglyph([...unhomoglyph(text.normalize('NFKD'))].map(readShape).join('')).replace(/\uFE0F/g, '')

/** Lets a capital I in a word of another alphabet stay an i, though it looks like an l. */
const readCapital = (letter: string) => (draw(letter) === 'l' ? letter : draw(letter)).toLowerCase()

/**
 * What a name may look like, whatever alphabets its letters come from. Capitals may look like other letters than small
 * ones do, so there can be several.
 */
export function looksOf(text: string): readonly string[] {
  const name = text.replace(/vv/gi, 'w').replaceAll(CYRILLIC_L, 'l')
  return [...new Set([name.toLowerCase(), draw(name).toLowerCase(), [...name].map(readCapital).join('')].map(draw))]
}

const reserved = new Set([...RESERVED_NAMES].flatMap(looksOf))
const [house = ''] = looksOf(HOUSE_NAME)

/** Also in capitals, because among them a small L looks like an I. */
const official = new Set(OFFICIAL_WORDS.flatMap((word) => [word, word.toUpperCase()]).flatMap(looksOf))

const looksOfficial = (word: string) =>
  [word, ...looksOf(word)]
    .flatMap(readingsOf)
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
