/*
 * Tells from words alone what a game's event or info means: a kill, a death, a win, a finished
 * goal. Keys and values are split into lower-case words and held against fixed lists, so a game
 * needs no code of its own. Where lists contradict each other, the order of the tests decides, and
 * failure or loss goes first. Kill feeds report everybody's kills, so there the names in the entry
 * are compared with the player's own. No state is kept; the caller passes in who the player is.
 */
import { fieldOf, fieldText, objectOf, type Fields } from './payload.ts'

export type Words = readonly string[]
export type Outcome = 'win' | 'loss' | 'unknown'

/** Who the player is, as far as the game has told. Some players change their name in a match. */
export interface Self {
  nicknames: readonly string[]
  playerId?: string
}

const words = (text: string): ReadonlySet<string> => new Set(text.split(' '))

/**
 * Knockouts are in here as well as among the knockdowns, so they classify as a kill that is marked
 * as a knockdown.
 */
const KILL = words('kill kills killed knockout knockouts elimination eliminations eliminated elim frag frags fragged')
/** An enemy is down, and may still be finished or get up again. */
const KNOCKDOWN = words('knockout knockouts knockdown knockdowns knock knocks knocked down downed')
/**
 * Any of these words beside a kill word cancels the kill, as in "kill assist".
 */
const NOT_A_KILL = words('death deaths died dead assist assists downed knocked revive revived victim')
const KILL_FEED = words('feed killfeed feeds')
const HEADSHOT = words('headshot headshots')
const WEAPON_USE = words('fire fired shot shots hit hits damage dealt')
const GOAL = words('goal goals')
const AGAINST_US = words('opponent opposing conceded enemy against')
const FAILURE = words('lose lost loss fail failed failure wipe wiped died dead defeat false')
/**
 * "defeated" is a success here, where a boss is meant, but a loss in the list for match outcomes.
 */
const SUCCESS = words(
  'win won victory kill killed defeated success survive survived extract extracted clear cleared complete completed true',
)
const OWN_DEATH = words('death deaths died dead')
const WIN = words('win won wins victory victorious true')
/**
 * A draw counts as a loss, because outcomes have no third result besides "unknown".
 */
const LOSS = words('lose lost loss losses defeat defeated eliminated draw tie tied false')
const COMPLETION = words('complete completed success succeeded passed')
const MULTIKILL = /multikill|triplekill|quadkill|quadrakill|pentakill|killstreak|killingspree|rampage|massacre/

const ATTACKER = ['attacker', 'killer', 'attackername']
const VICTIM = ['victim', 'victimname']
const FEED_ACTION = ['action', 'type']
const PLAYER_NAME = ['name', 'nickname', 'playername']
export const PLAYER_ID = ['steamid', 'playerid', 'accountid', 'userid']

const hasAny = (tokens: Words, list: ReadonlySet<string>) => tokens.some((token) => list.has(token))

/**
 * "killFeed" and "kill_feed" both give "kill" and "feed", but "KILLFEED" stays one word, which is
 * why the lists also hold joined forms.
 */
const tokenize = (text: string): Words =>
  text
    .replaceAll(/([a-z0-9])([A-Z])/g, '$1 $2')
    .toLowerCase()
    .split(/[^a-z0-9]+/)
    .filter(Boolean)

const valueTokens = (value: unknown): Words => {
  if (value === null || value === undefined) return []
  // The field names of a record become words too, so { won: false } yields "won" and "false".
  return tokenize(typeof value === 'object' ? JSON.stringify(value) : String(value))
}

function readsAsSuccess(tokens: Words, value: unknown): boolean {
  // A boolean decides alone; otherwise a word in the key could overrule it.
  if (typeof value === 'boolean') return value
  const all = [...tokens, ...valueTokens(value)]
  return !hasAny(all, FAILURE) && hasAny(all, SUCCESS)
}

/**
 * Not the opposite of readsAsSuccess: words that say neither give false in both.
 */
const readsAsFailure = (tokens: Words, value: unknown): boolean => hasAny([...tokens, ...valueTokens(value)], FAILURE)

/** True and false in all the spellings of games; undefined for anything else. */
export function yesNo(value: unknown): boolean | undefined {
  const text = String(value).toLowerCase()
  if (['true', '1', 'yes'].includes(text)) return true
  return ['false', '0', 'no'].includes(text) ? false : undefined
}

export function outcomeOf(key: string, value: unknown, channel: 'event' | 'info'): Outcome {
  const keyWords = tokenize(key)
  const answer = yesNo(value)
  // A denied loss proves no win, so "defeat" with false is "unknown".
  if (hasAny(keyWords, LOSS)) return answer === false ? 'unknown' : 'loss'
  // A bare 1 or 0 is an answer only beside a win word; under another key it may be a plain count.
  // A real boolean is an answer under any key.
  if (answer !== undefined && (typeof value === 'boolean' || hasAny(keyWords, WIN))) return answer ? 'win' : 'loss'
  const told = valueTokens(value)
  // Tested before the win words, so { won: false } is a loss despite its "won".
  if (hasAny(told, LOSS)) return 'loss'
  // An event named "victory" has happened and needs no value. An info of that name may merely
  // exist, so its value must say it.
  return hasAny(told, WIN) || (channel === 'event' && hasAny(keyWords, WIN)) ? 'win' : 'unknown'
}

export function readsAsCompletion(key: string, value: unknown): boolean {
  const all = [...tokenize(key), ...valueTokens(value)]
  // Asked as an info even for events, so that a win word in the key alone doesn't complete
  // anything.
  return outcomeOf(key, value, 'info') === 'win' || (hasAny(all, COMPLETION) && !hasAny(all, FAILURE))
}

/**
 * "Player#1234" becomes "player". A hash sign at the very start is kept, or such a name would
 * become empty.
 */
const plainName = (name: string) =>
  name
    .trim()
    .replace(/(?<=.)#.*$/, '')
    .trim()
    .toLowerCase()

/** Names may carry a number behind a hash sign in one place and not in another. */
export function sameName(a: string | undefined, b: string | undefined): boolean {
  // Two unknown names are not the same person; without this test, missing names could match each
  // other.
  if (!a || !b) return false
  return plainName(a) !== '' && plainName(a) === plainName(b)
}

const isNickname = (name: string | undefined, { nicknames }: Self) => nicknames.some((each) => sameName(name, each))
/**
 * The id is compared as well, for feeds that put it where others put a name.
 */
const isSelfName = (name: string | undefined, self: Self) => isNickname(name, self) || sameName(name, self.playerId)

/** The player named in a field, which may hold a name, or a record with one. */
function personIn(payload: Fields, names: readonly string[]): string | undefined {
  // A record without a readable name gives undefined; its JSON text is never taken for a name.
  const person = objectOf(fieldOf(payload, names))
  return person ? fieldText(person, PLAYER_NAME) : fieldText(payload, names)
}

export const victimOf = (value: unknown) => personIn(objectOf(value) ?? {}, VICTIM)
const killedBySelf = (value: unknown, self: Self) => isSelfName(personIn(objectOf(value) ?? {}, ATTACKER), self)

export function isDeath(feature: string, key: string): boolean {
  const tokens = tokenize(`${feature} ${key}`)
  // "kill" together with "death" is no death here, and classifyEvent sees no plain kill in it
  // either.
  return hasAny(tokens, OWN_DEATH) && !hasAny(tokens, KILL)
}

/**
 * A feed also tells of other players' deaths, so only the victim's name counts there.
 */
export const isOwnDeath = (feature: string, key: string, value: unknown, self: Self): boolean =>
  hasAny(tokenize(`${feature} ${key}`), KILL_FEED) ? isSelfName(victimOf(value), self) : isDeath(feature, key)

/** In the kill feed, the entry itself says what was done. */
export function isKnockdown(feature: string, key: string, value: unknown): boolean {
  const tokens = tokenize(`${feature} ${key}`)
  // A feed's key says the same for each entry, so its own words can't tell a knockdown; without an
  // action the answer is false.
  const told = hasAny(tokens, KILL_FEED) ? tokenize(fieldText(objectOf(value) ?? {}, FEED_ACTION) ?? '') : tokens
  return hasAny(told, KNOCKDOWN)
}

/** Undefined for a record that names nobody. */
export function isSelfPlayer(record: Fields, self: Self): boolean | undefined {
  const name = fieldText(record, PLAYER_NAME)
  const id = fieldText(record, PLAYER_ID)
  if (name === undefined && id === undefined) return undefined
  // False also covers a player who isn't known yet: with no nicknames and no id in self, no record
  // matches.
  return isNickname(name, self) || sameName(id, self.playerId)
}

export interface ClassifiedEvent {
  category: 'kill' | 'multikill' | 'boss' | 'extraction' | 'goal'
  /** "feed": read from the list of everybody's kills. */
  source: 'direct' | 'feed'
  /** The enemy is down, and may be finished later. */
  isKnockdown?: true
}

/** What an event of any game is by its words alone. */
export function classifyEvent(feature: string, key: string, value: unknown, self: Self): ClassifiedEvent | undefined {
  const tokens = tokenize(`${feature} ${key}`)
  // Joined without gaps, so that "triple_kill" and "tripleKill" both match "triplekill".
  const joined = tokens.join('')
  const isKill = hasAny(tokens, KILL) && !hasAny(tokens, NOT_A_KILL)
  const kill = (source: ClassifiedEvent['source']): ClassifiedEvent =>
    isKnockdown(feature, key, value) ? { category: 'kill', source, isKnockdown: true } : { category: 'kill', source }
  const direct = (category: ClassifiedEvent['category']) => ({ category, source: 'direct' }) as const

  // Must come first and always returns, or other players' kills would reach the tests below, which
  // never look at names.
  if (hasAny(tokens, KILL_FEED)) return isKill && killedBySelf(value, self) ? kill('feed') : undefined
  // These usually come with a kill word and would otherwise pass for a kill of their own.
  if (hasAny(tokens, HEADSHOT) || joined.includes('doublekill')) return undefined
  // Before the plain kill, which "multi_kill" would match through its word "kill".
  if (MULTIKILL.test(joined) || tokens.includes('ace')) return direct('multikill')
  // "boss_killed" is a boss and not a kill. Without a success word it is nothing, since the boss
  // may only have appeared.
  if (tokens.includes('boss')) return readsAsSuccess(tokens, value) ? direct('boss') : undefined
  // Matches by beginning, so "extracted" and "exfiltration" count; unlike a boss, it needs only
  // the absence of a failure word.
  if (tokens.some((token) => /^(extract|exfil)/.test(token)))
    return readsAsFailure(tokens, value) ? undefined : direct('extraction')
  // "shots_per_kill" has a kill word but tells of weapon use.
  if (isKill && !hasAny(tokens, WEAPON_USE))
    return typeof value === 'string' && value.toLowerCase().includes('boss') ? direct('boss') : kill('direct')
  if (hasAny(tokens, GOAL) && !hasAny(tokens, AGAINST_US)) return direct('goal')
  return undefined
}
