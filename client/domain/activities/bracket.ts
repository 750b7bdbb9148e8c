import { api, authJsonConfig, optionalAuthJsonConfig, path } from '../../core/service/http.ts'
import { logged } from '../../core/service/quiet.ts'
import type { Person } from '../people/person.ts'

export interface BracketParticipant {
  /** Its own within the bracket: no player's id. */
  readonly id: string
  readonly seedNumber: number
  readonly user: Person
}

/** The winners of matches 2m and 2m + 1 of the round before meet in match m. */
export interface BracketMatch {
  readonly id: string
  readonly roundIndex: number
  readonly matchIndex: number
  readonly status: 'WAITING' | 'READY' | 'LIVE' | 'DECIDED'
  readonly slotOne: BracketParticipant | null
  readonly slotTwo: BracketParticipant | null
  readonly winnerParticipantId: string | null
  /** One player alone, who goes on without a match. */
  readonly bye: boolean
}

export interface BracketRound {
  readonly roundIndex: number
  readonly matches: readonly BracketMatch[]
}

/** A tournament in which who loses is out. Without enough players it has no rounds yet. */
export interface Bracket {
  readonly rounds: readonly BracketRound[]
  readonly roundCount: number
  readonly participantCount: number
  readonly viewerCanReportResults: boolean
  readonly champion: BracketParticipant | null
}

const matchPath = (activityId: string, matchId: string) =>
  path`/api/activities/${activityId}/bracket/matches/${matchId}`

/** Every change answers the whole bracket as it stands after it. */
export const useBracketApi = () => ({
  getBracket: (activityId: string) =>
    logged(
      api.get<Bracket>(path`/api/activities/${activityId}/bracket`, optionalAuthJsonConfig()),
      'Error fetching bracket:',
    ),
  reportResult: (activityId: string, matchId: string, winnerParticipantId: string) =>
    logged(
      api.patch<Bracket>(matchPath(activityId, matchId), { winnerParticipantId }, authJsonConfig()),
      'Error reporting bracket result:',
    ),
  setMatchLive: (activityId: string, matchId: string, live: boolean) =>
    logged(
      api.patch<Bracket>(`${matchPath(activityId, matchId)}/live`, { live }, authJsonConfig()),
      'Error updating bracket match live state:',
    ),
  resetBracket: (activityId: string) =>
    logged(
      api.patch<Bracket>(path`/api/activities/${activityId}/bracket/reset`, {}, authJsonConfig()),
      'Error resetting bracket:',
    ),
})
