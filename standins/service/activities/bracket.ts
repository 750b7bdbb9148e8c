import { createHash } from 'node:crypto'
import { Refusal, notFound } from '../http/refusal.ts'
import type { Activity, Bracket, Entrant } from './records.ts'

export interface Match {
  /** Consists of the round and the match's position in it. */
  id: string
  roundIndex: number
  matchIndex: number
  status: 'WAITING' | 'READY' | 'LIVE' | 'DECIDED'
  slots: readonly [Entrant | null, Entrant | null]
  winner: Entrant | null
  /** A single player, who reaches the next round without a match. */
  bye: boolean
}

/**
 * Results can still be entered when the time is up, as the last match may not be over. But not after the host has
 * archived the tournament.
 */
export const takesResults = ({ status, isTimeUp }: Activity) => status !== 'ARCHIVED' || isTimeUp === true

const idOfMatch = (roundIndex: number, matchIndex: number) => `${roundIndex}-${matchIndex}`
const conflict = (message: string) => new Refusal(409, 'NOT_NOW', message)

/** The seeds in the order of the first round, arranged so that the best players meet as late as possible. */
function seedPlaces(playerCount: number): number[] {
  let places = [0]
  while (places.length < playerCount) {
    const last = places.length * 2 - 1
    places = places.flatMap((seed) => [seed, last - seed])
  }
  return places
}

/** All rounds in their order; empty for fewer than two players. The best seeds get the byes. */
export function roundsOf({ entrants, winners, liveMatches }: Bracket): Match[][] {
  const rounds: Match[][] = []
  let places: (Entrant | null)[] = seedPlaces(entrants.length).map((seed) => entrants[seed] ?? null)
  while (places.length > 1) {
    const roundIndex = rounds.length
    const round = Array.from({ length: places.length / 2 }, (_, matchIndex): Match => {
      const [one = null, two = null] = places.slice(matchIndex * 2, matchIndex * 2 + 2)
      const id = idOfMatch(roundIndex, matchIndex)
      const bye = roundIndex === 0 && !(one && two)
      const winner = bye ? (one ?? two) : ([one, two].find((each) => each && each.id === winners[id]) ?? null)
      const status = winner ? 'DECIDED' : !(one && two) ? 'WAITING' : liveMatches.includes(id) ? 'LIVE' : 'READY'
      return { id, roundIndex, matchIndex, status, slots: [one, two], winner, bye }
    })
    rounds.push(round)
    places = round.map(({ winner }) => winner)
  }
  return rounds
}

/** Identifies a match as the host saw it: its id, its players and its winner. */
export function nameOfMatch({ id, slots, winner }: Match): string {
  const seen = [...slots, winner].map((entrant) => entrant?.id)
  return `${id}-${createHash('sha256').update(JSON.stringify(seen)).digest('hex').slice(0, 8)}`
}

/**
 * Finds the match that a host means. Refuses it if the players or the winner have changed since the host saw it, so
 * that a result can't hit the wrong players. The same result may be sent twice.
 */
export function idOfNamed(bracket: Bracket, name: string, winnerId?: string): string {
  const match = roundsOf(bracket)
    .flat()
    .find(({ id }) => name.startsWith(`${id}-`))
  if (!match) throw notFound('match')
  const isToldAgain = winnerId !== undefined && match.winner?.id === winnerId
  if (!isToldAgain && nameOfMatch(match) !== name) throw conflict('This match has changed meanwhile')
  return match.id
}

function findPlayable(bracket: Bracket, matchId: string): Match {
  const match = roundsOf(bracket)
    .flat()
    .find(({ id }) => id === matchId)
  if (!match) throw notFound('match')
  if (!match.slots[0] || !match.slots[1]) throw conflict('This match still needs a player')
  return match
}

/** The ids of the later matches that depend on this one, up to the final. */
function laterMatches({ entrants }: Bracket, { roundIndex, matchIndex }: Match): string[] {
  const roundCount = Math.log2(seedPlaces(entrants.length).length)
  return Array.from({ length: roundCount - 1 - roundIndex }, (_, step) =>
    idOfMatch(roundIndex + step + 1, matchIndex >> (step + 1)),
  )
}

/**
 * Sets the winner of a match. If that corrects a result, the results of the later matches that depend on it are
 * deleted.
 */
export function decideMatch(bracket: Bracket, matchId: string, winnerId: string): Bracket {
  const match = findPlayable(bracket, matchId)
  if (match.winner?.id === winnerId) return bracket
  if (!match.slots.some((entrant) => entrant?.id === winnerId)) throw conflict('This player is not in the match')
  const undone = new Set(laterMatches(bracket, match))
  return {
    ...bracket,
    winners: {
      ...Object.fromEntries(Object.entries(bracket.winners).filter(([id]) => !undone.has(id))),
      [matchId]: winnerId,
    },
    liveMatches: bracket.liveMatches.filter((id) => id !== matchId && !undone.has(id)),
  }
}

export function setMatchLive(bracket: Bracket, matchId: string, isLive: boolean): Bracket {
  const { winner } = findPlayable(bracket, matchId)
  if (winner) throw conflict('This match is decided')
  const others = bracket.liveMatches.filter((id) => id !== matchId)
  return { ...bracket, liveMatches: isLive ? [...others, matchId] : others }
}
