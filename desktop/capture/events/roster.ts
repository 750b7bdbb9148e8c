/*
 * Reads who is still standing and how close a match is to its end from rosters and scores that
 * each game shapes differently. Rows are first reduced to records, then team, life and locality
 * are looked up under several field names. The standing is all or nothing: a single player without
 * a readable team or state makes it undefined. Score reading is separate and keeps the goal apart
 * from the points.
 */
import { normaliseKey } from '../../../shared/game-events/keys.ts'
import { fieldOf, listOf, objectOf, readNumber, type Fields } from './payload.ts'
import { yesNo } from './vocabulary.ts'

const LOCAL = ['islocal', 'isself', 'local']
const ALIVE = ['isalive', 'alive']
const DOWN = ['isdowned', 'downed', 'isdead', 'dead']
const TEAM = ['team', 'teamid', 'teamindex', 'squad']
const SCORE_LIMIT = ['scorelimit', 'targetscore', 'roundstowin', 'maxrounds', 'winscore']

export interface RosterStanding {
  enemiesAlive: number
  alliesAlive: number
  localAlive: boolean
}

export const playerRows = (value: unknown): readonly Fields[] =>
  (listOf(value) ?? []).flatMap((row) => {
    const player = typeof row === 'string' ? undefined : objectOf(row)
    return player ? [player] : []
  })

const isLocal = (player: Fields) => {
  const local = fieldOf(player, LOCAL)
  // Any number but 0 marks the local player, whereas yesNo would understand only 0 and 1.
  return typeof local === 'number' ? local !== 0 : yesNo(local) === true
}

function teamOf(player: Fields): string | undefined {
  const team = fieldOf(player, TEAM)
  // Team 0 and team false are valid; a record or list, also as JSON text, can't be compared and
  // gives undefined.
  return ['number', 'boolean', 'string'].includes(typeof team) && !objectOf(team) && !listOf(team)
    ? String(team)
    : undefined
}

function isAlive(player: Fields): boolean | undefined {
  const alive = yesNo(fieldOf(player, ALIVE))
  if (alive !== undefined) return alive
  const down = yesNo(fieldOf(player, DOWN))
  return down === undefined ? undefined : !down
}

/** Who still stands; undefined unless the roster tells it of every player. */
export function rosterStanding(roster: unknown): RosterStanding | undefined {
  // A roster may also be a record with one player under each name. Its rows may be JSON text and
  // are parsed here, because playerRows skips rows that are text.
  const players = playerRows(listOf(roster) ?? Object.values(objectOf(roster) ?? {}).map((row) => objectOf(row) ?? row))
  const local = players.find(isLocal)
  const ownTeam = local && teamOf(local)
  if (ownTeam === undefined) return undefined
  const standing = { enemiesAlive: 0, alliesAlive: 0, localAlive: false }
  for (const player of players) {
    const [team, alive] = [teamOf(player), isAlive(player)]
    if (team === undefined || alive === undefined) return undefined
    if (!alive) continue
    // The local player is on the own team, so alliesAlive includes them: alone against two gives 1
    // ally and 2 enemies.
    if (team === ownTeam) standing.alliesAlive += 1
    else standing.enemiesAlive += 1
    if (player === local) standing.localAlive = true
  }
  return standing
}

/** The scores in a number, a "3-1" or a record. */
export function scoresOf(value: unknown): readonly number[] {
  const single = readNumber(value)
  if (single !== undefined) return [single]
  const fields = objectOf(value)
  if (fields) {
    const limits = new Set(SCORE_LIMIT)
    // The goal must not pass for a score, or the highest score could be the limit itself.
    return Object.entries(fields).flatMap(([name, each]) =>
      limits.has(normaliseKey(name)) ? [] : (readNumber(each) ?? []),
    )
  }
  const pair = typeof value === 'string' ? /^\s*(\d+)\s*[-:]\s*(\d+)\s*$/.exec(value) : null
  return pair ? [Number(pair[1]), Number(pair[2])] : []
}

/** Whether one more point decides the match; undefined when the score names no goal to reach. */
export function isMatchPoint(score: unknown): boolean | undefined {
  const limit = readNumber(fieldOf(objectOf(score) ?? {}, SCORE_LIMIT))
  const scores = scoresOf(score)
  if (scores.length === 0) return undefined
  // With a limit of 13, scores of 12 and 9 are match point, since 12 is 13 - 1; 13 and 9 are not.
  return limit !== undefined && limit > 0 && Math.max(...scores) === limit - 1
}
