/*
 * Reads and changes the bracket of an activity, holding every answer to the same `BRACKET` needs,
 * so callers can treat a change like a fresh read.
 */
import { ask } from '../../core/service/ask.ts'
import { logged } from '../../core/service/quiet.ts'
import { PERSON } from '../../core/service/record-needs.ts'

export type { Bracket, BracketMatch, BracketParticipant } from '../../../shared/service/activities.ts'

/**
 * A slot may be empty, and so may the champion, so check for that before reading `user`.
 */
const SLOT = { nothingOr: { id: '', user: PERSON } } as const
const BRACKET = {
  rounds: [{ matches: [{ id: '', status: '', slotOne: SLOT, slotTwo: SLOT }] }],
  champion: SLOT,
} as const

/** Every change answers the whole bracket as it stands after it. Calls fail with what the service said. */
export const useBracketApi = () => ({
  getBracket: (id: string) =>
    logged(ask('GET /api/activities/:id/bracket', { id }, { needs: BRACKET }), 'Error fetching bracket:'),
  // The winner is named by participant id. A slot has its own `id` beside its `user`, and the id
  // of the user would pass the type check just as well.
  reportResult: (id: string, matchId: string, winnerParticipantId: string) =>
    logged(
      ask(
        'PATCH /api/activities/:id/bracket/matches/:matchId',
        { id, matchId, body: { winnerParticipantId } },
        { needs: BRACKET },
      ),
      'Error reporting bracket result:',
    ),
  setMatchLive: (id: string, matchId: string, live: boolean) =>
    logged(
      ask(
        'PATCH /api/activities/:id/bracket/matches/:matchId/live',
        { id, matchId, body: { live } },
        { needs: BRACKET },
      ),
      'Error updating bracket match live state:',
    ),
  resetBracket: (id: string) =>
    logged(
      ask('PATCH /api/activities/:id/bracket/reset', { id, body: {} }, { needs: BRACKET }),
      'Error resetting bracket:',
    ),
})
