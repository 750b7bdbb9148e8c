import { isOffensiveName } from './offensive-names.ts'

const MIN_LENGTH = 3
const MAX_LENGTH = 16

/** Words that are also addresses of pages. */
const RESERVED = new Set(
  (
    'admin administrator create new edit update delete settings api null undefined true false profile user account ' +
    'system support help about contact privacy terms login logout signup signin register dashboard management ' +
    'authorize games servers playlists content'
  ).split(' '),
)

export type DisplayNameCheck =
  | { readonly kind: 'empty' | 'whitespace' | 'reserved' | 'profanity' | 'checking' | 'taken' | 'ok' }
  | { readonly kind: 'tooShort'; readonly remaining: number }
  | { readonly kind: 'tooLong'; readonly over: number }

/** The caller asks the service whether the name is free, and says here what it knows so far. */
export function validateDisplayName(text: string, { checking = false, taken = false } = {}): DisplayNameCheck {
  const name = text.trim()
  if (!name) return { kind: 'empty' }
  if (/\s/.test(name)) return { kind: 'whitespace' }
  if (name.length < MIN_LENGTH) return { kind: 'tooShort', remaining: MIN_LENGTH - name.length }
  if (name.length > MAX_LENGTH) return { kind: 'tooLong', over: name.length - MAX_LENGTH }
  if (RESERVED.has(name.toLowerCase())) return { kind: 'reserved' }
  if (isOffensiveName(name)) return { kind: 'profanity' }
  if (checking) return { kind: 'checking' }
  return { kind: taken ? 'taken' : 'ok' }
}

/** Whether only the service can still object. */
export const passesDisplayNameRules = (text: string) => validateDisplayName(text).kind === 'ok'
