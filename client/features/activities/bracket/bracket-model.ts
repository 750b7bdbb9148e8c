import type { Bracket, BracketMatch, BracketParticipant } from '../../../domain/activities/bracket.ts'

const ROUND_KEYS: Readonly<Record<number, string>> = { 1: 'final', 2: 'semifinals', 4: 'quarterfinals' }

export interface RoundName {
  readonly key: string
  /** The number of players in the round. */
  readonly count: number
}

const roundName = (matchCount: number): RoundName => ({
  key: ROUND_KEYS[matchCount] ?? 'roundOf',
  count: 2 * matchCount,
})
export const roundNameOf = ({ rounds }: Bracket, roundIndex: number): RoundName =>
  roundName(rounds[roundIndex]?.matches.length ?? 1)

const LABELS = ['final', 'semifinal', 'quarterfinal']

/** The key of a match's name. Matches are numbered within each round. */
export const matchLabelKey = ({ roundCount }: Bracket, { roundIndex }: BracketMatch) =>
  LABELS[roundCount - 1 - roundIndex] ?? 'match'

/** The match whose winner gets the slot. */
export const feederMatch = ({ rounds }: Bracket, { roundIndex, matchIndex }: BracketMatch, slot: 0 | 1) =>
  rounds[roundIndex - 1]?.matches[2 * matchIndex + slot]
/** The match to which this one's winner goes. */
const nextMatchOf = ({ rounds }: Bracket, { roundIndex, matchIndex }: BracketMatch) =>
  rounds[roundIndex + 1]?.matches[Math.floor(matchIndex / 2)]

export const slotsOf = ({ slotOne, slotTwo }: BracketMatch) => [slotOne, slotTwo]
export const isFilled = (match: BracketMatch) => slotsOf(match).every((slot) => slot !== null)
export const holds = (match: BracketMatch, participantId: string | undefined) =>
  slotsOf(match).some((slot) => slot !== null && slot.id === participantId)
/** Whether a player has left and the host hasn't chosen a winner yet. */
export const isAbandoned = (match: BracketMatch) =>
  !match.winnerParticipantId && slotsOf(match).some((slot) => slot?.hasLeft)
const isReady = (match: BracketMatch) => !match.winnerParticipantId && isFilled(match)

const matchesOf = ({ rounds }: Bracket) => rounds.flatMap(({ matches }) => matches)

/** Keeps the objects of matches that haven't changed, so that only the others are drawn again. */
export function keepMatches(known: Bracket | undefined, next: Bracket): Bracket {
  const before = new Map(known && matchesOf(known).map((match) => [JSON.stringify(match), match]))
  const rounds = next.rounds.map((round) => ({
    ...round,
    matches: round.matches.map((match) => before.get(JSON.stringify(match)) ?? match),
  }))
  return { ...next, rounds }
}

export const readyMatchCount = (bracket: Bracket) => matchesOf(bracket).filter(isReady).length
export const liveMatchCount = (bracket: Bracket) => matchesOf(bracket).filter(({ status }) => status === 'LIVE').length

/** Whether changing the winner would delete the result of a later match, or affect one that is being played. */
export function undoesLaterResults(bracket: Bracket, match: BracketMatch): boolean {
  const next = nextMatchOf(bracket, match)
  return Boolean(match.winnerParticipantId && (next?.winnerParticipantId || next?.status === 'LIVE'))
}

export interface ViewerPath {
  readonly role: 'host' | 'player' | 'spectator'
  /** The viewer's own participant. Hosts can have one, too. */
  readonly participant?: BracketParticipant
  readonly nextMatch?: BracketMatch | undefined
  readonly knockedOutIn?: BracketMatch | undefined
  readonly isChampion?: boolean
}

/** The viewer's place in a tournament. Players who have left are spectators. */
export function viewerPath(bracket: Bracket, userId: string | undefined): ViewerPath {
  const matches = matchesOf(bracket)
  const participant = userId
    ? matches.flatMap(slotsOf).find((slot) => slot !== null && !slot.hasLeft && slot.user.userId === userId)
    : undefined
  const role = bracket.viewerCanReportResults ? 'host' : participant ? 'player' : 'spectator'
  if (!participant) return { role }
  const own = matches.filter((match) => holds(match, participant.id))
  return {
    role,
    participant,
    nextMatch: own.find(({ winnerParticipantId }) => !winnerParticipantId),
    knockedOutIn: own.find(({ winnerParticipantId }) => winnerParticipantId && winnerParticipantId !== participant.id),
    isChampion: bracket.champion?.id === participant.id,
  }
}

interface Brace {
  readonly topDecided: boolean
  readonly bottomDecided: boolean
}
export type BracketColumn =
  | { readonly kind: 'matches'; readonly name: RoundName; readonly matches: readonly BracketMatch[]; isFinal: boolean }
  | { readonly kind: 'line'; readonly lit: boolean }
  | { readonly kind: 'braceLeft' | 'braceRight'; readonly braces: readonly Brace[] }

const isDecided = (match: BracketMatch | undefined) => Boolean(match?.winnerParticipantId)

function connector(matches: readonly BracketMatch[], isLast: boolean, kind: 'braceLeft' | 'braceRight'): BracketColumn {
  if (isLast) return { kind: 'line', lit: isDecided(matches[0]) }
  const tops = matches.filter((_match, place) => place % 2 === 0)
  return {
    kind,
    braces: tops.map((top, pair) => ({
      topDecided: isDecided(top),
      bottomDecided: isDecided(matches[2 * pair + 1]),
    })),
  }
}

/** The columns from left to right. Both halves lead towards the final in the middle. */
export function bracketColumns({ rounds }: Bracket): BracketColumn[] {
  const final = rounds.at(-1)
  if (!final) return []
  const left: BracketColumn[] = []
  const right: BracketColumn[] = []
  for (const { matches } of rounds.slice(0, -1)) {
    const half = Math.ceil(matches.length / 2)
    const isLast = matches.length === 2
    const column = { kind: 'matches' as const, name: roundName(matches.length), isFinal: false }
    const [upper, lower] = [matches.slice(0, half), matches.slice(half)]
    left.push({ ...column, matches: upper }, connector(upper, isLast, 'braceLeft'))
    right.unshift(connector(lower, isLast, 'braceRight'), { ...column, matches: lower })
  }
  const middle = { kind: 'matches' as const, name: roundName(1), matches: final.matches, isFinal: true }
  return [...left, middle, ...right]
}

export const roundSummaries = ({ rounds }: Bracket) =>
  rounds.map(({ roundIndex, matches }) => {
    const done = matches.filter(isDecided).length
    const isComplete = done === matches.length
    return {
      roundIndex,
      name: roundName(matches.length),
      done,
      total: matches.length,
      isComplete,
      isLive: !isComplete && matches.some(({ status }) => status === 'LIVE'),
    }
  })
