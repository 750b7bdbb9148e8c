import { isOffensiveName, readSigns } from './offensive-names.ts'

const MIN_LENGTH = 3
const MAX_LENGTH = 16

/** Characters that are invisible, or change the writing direction. Variation selectors after an emoji are allowed. */
const HIDDEN =
  /(?!(?<=\p{Extended_Pictographic})\uFE0F)[\p{Cc}\p{Cf}\p{Co}\p{Cs}\p{Default_Ignorable_Code_Point}\u2800]/u

/** Players take whoever bears them for staff. */
export const OFFICIAL_WORDS: readonly string[] =
  'admin admins administrator mod mods moderator moderators moderation staff official verified'.split(' ')

/** Words that are also addresses of pages, and whom players take for the house. */
export const RESERVED_NAMES: ReadonlySet<string> = new Set([
  ...OFFICIAL_WORDS,
  ...(
    'create new edit update delete settings api null undefined true false profile user account ' +
    'system support help about contact privacy terms login logout signup signin register dashboard management ' +
    'authorize games servers playlists content'
  ).split(' '),
])
/** No name holds it. */
export const HOUSE_NAME = 'kestova'

/** All ways in which a word could be read, without signs around its letters and with signs in place of letters. */
export function readingsOf(word: string): readonly string[] {
  const plain = word.normalize('NFKD').toLowerCase() // accents are signs of their own then
  return [plain, readSigns(plain)].map((text) => text.replace(/[^\p{L}\p{N}]/gu, ''))
}

const isOfficial = (word: string) =>
  readingsOf(word).some((letters) => OFFICIAL_WORDS.includes(letters) || letters.includes(HOUSE_NAME))

/** Whether a player's tag pretends to be official. The service also has a list of words that only look official. */
export const isOfficialTag = (label: string, isOfficialWord = isOfficial) =>
  [label, ...label.split(/\s+/)].some(isOfficialWord)

const isReserved = (name: string) => RESERVED_NAMES.has(name) || isOfficial(name)

export type DisplayNameCheck =
  | { readonly kind: 'empty' | 'whitespace' | 'invalid' | 'reserved' | 'profanity' | 'checking' | 'taken' | 'ok' }
  | { readonly kind: 'tooShort'; readonly remaining: number }
  | { readonly kind: 'tooLong'; readonly over: number }

/** The caller asks the service whether the name is free, and says here what it knows so far. */
export function validateDisplayName(text: string, { checking = false, taken = false } = {}): DisplayNameCheck {
  const name = text.trim()
  if (!name) return { kind: 'empty' }
  if (/\s/.test(name)) return { kind: 'whitespace' }
  if (HIDDEN.test(name)) return { kind: 'invalid' }
  if (name.length < MIN_LENGTH) return { kind: 'tooShort', remaining: MIN_LENGTH - name.length }
  if (name.length > MAX_LENGTH) return { kind: 'tooLong', over: name.length - MAX_LENGTH }
  if (isReserved(name.toLowerCase())) return { kind: 'reserved' }
  if (isOffensiveName(name)) return { kind: 'profanity' }
  if (checking) return { kind: 'checking' }
  return { kind: taken ? 'taken' : 'ok' }
}

/** Whether only the service can still object. */
export const passesDisplayNameRules = (text: string) => validateDisplayName(text).kind === 'ok'
