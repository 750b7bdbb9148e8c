/*
 * Learns who the local player is from info updates and then judges whether a goal belongs to
 * somebody else. noteSelf changes the caller's Self record in place: nicknames pile up, while the
 * first player id stays. isForeignGoal reads the same record, so its answer depends on what has
 * been noted by then.
 */
import { normaliseKey } from '../../../../shared/game-events/keys.ts'
import { fieldOf, fieldText, objectOf, readTruth, type Fields } from '../payload.ts'
import { playerRows } from '../roster.ts'
import { isSelfPlayer, PLAYER_ID, type Self } from '../vocabulary.ts'

/** Their goal events also tell of the goals of others. */
const GOAL_MUST_BE_OWN: ReadonlySet<string> = new Set(['10798'])
const NICKNAME = ['nickname', 'name', 'playername', 'username']

/** The player's own record in what a roster info tells: a player, or all of them. */
function localPlayerIn(value: unknown): Fields | undefined {
  const fields = objectOf(value)
  const players = Object.values(fields ?? {}).map((each) => (typeof each === 'object' ? objectOf(each) : undefined))
  // Covers a list of players, one player's own record, and an object whose fields are players. The
  // first one flagged as local is taken.
  return [...playerRows(value), fields, ...players].find(
    (player) => player && readTruth(fieldOf(player, ['islocal', 'local', 'isme'])),
  )
}

function addNickname(self: Self, nickname: string | undefined) {
  if (nickname !== undefined && !self.nicknames.includes(nickname)) self.nicknames = [...self.nicknames, nickname]
}

/** A new name counts beside the ones that were told before. */
export function noteSelf(self: Self, category: string, key: string, value: unknown) {
  const [scope, name] = [normaliseKey(category), normaliseKey(key)]
  if (scope.startsWith('roster') || name.startsWith('roster')) {
    const player = localPlayerIn(value)
    const [nickname, playerId] = player ? [fieldText(player, NICKNAME), fieldText(player, PLAYER_ID)] : []
    addNickname(self, nickname)
    if (playerId) self.playerId ??= playerId
    return
  }
  const text = typeof value === 'string' || typeof value === 'number' ? String(value).trim() : ''
  // An id is taken from any category, but a name only under "me", as other categories can have
  // names of their own.
  if (text && PLAYER_ID.includes(name)) self.playerId ??= text
  if (text && scope === 'me' && NICKNAME.includes(name)) addNickname(self, text)
}

export function isForeignGoal(owGameId: string, self: Self, value: unknown) {
  if (!GOAL_MUST_BE_OWN.has(owGameId)) return false
  const isKnown = self.nicknames.length > 0 || self.playerId !== undefined
  // When isSelfPlayer leaves it open, the goal passes as the player's own only while no name or id
  // is known.
  const own = isSelfPlayer(objectOf(value) ?? {}, self) ?? !isKnown
  return !own
}
