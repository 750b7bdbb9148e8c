import { isOffensiveName } from './offensive-names.ts'

const MIN_LENGTH = 3
const MAX_LENGTH = 16

/** Nobody sees them, or they turn the letters around them. An emoji may ask for its colours. */
const HIDDEN =
  /(?!(?<=\p{Extended_Pictographic})\uFE0F)[\p{Cc}\p{Cf}\p{Co}\p{Cs}\p{Default_Ignorable_Code_Point}\u2800]/u

/** Words that are also addresses of pages, and whom players take for the house. */
export const RESERVED_NAMES: ReadonlySet<string> = new Set(
  (
    'admin administrator create new edit update delete settings api null undefined true false profile user account ' +
    'system support help about contact privacy terms login logout signup signin register dashboard management ' +
    'authorize games servers playlists content moderator moderators moderation mod mods staff official'
  ).split(' '),
)
/** No name holds it. */
export const HOUSE_NAME = 'kestova'

const isReserved = (name: string) => RESERVED_NAMES.has(name) || name.replace(/[-_.]/g, '').includes(HOUSE_NAME)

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
