/*
 * Lets anybody who may see a tournament read its bracket, and lets its host record winners, mark
 * matches as live or draw again. Every change takes one path: load the activity, compute a new
 * bracket from the present one, store it and answer with the full view. The bracket functions
 * return new objects and throw on a refusal, so a refused change stores nothing.
 */
import { z } from 'zod'
import { notFound } from '../http/refusal.ts'
import { route, type Route } from '../http/router.ts'
import type { Player } from '../people/records.ts'
import type { Service } from '../topics.ts'
import { decideMatch, idOfNamed, setMatchLive } from './bracket.ts'
import type { Activity, Bracket } from './records.ts'
import { bracketOf, bracketView } from './views.ts'

/**
 * Standard activities have no bracket, so they answer as if no such tournament existed.
 */
function tournament(activity: Activity) {
  if (activity.activityType !== 'TOURNAMENT') throw notFound('tournament')
  return activity
}

/** After every change, the whole bracket is returned. */
export function bracketRoutes(service: Service): Route[] {
  const { activities } = service

  // If `next` returns undefined, the activity is stored without a bracket. That is how a reset
  // works: players can join again until the next result or live mark stores a bracket.
  function change(player: Player, id: string, next: (bracket: Bracket) => Bracket | undefined) {
    const activity = tournament(activities.findPlayed(player, id))
    return bracketView(service, activities.put({ ...activity, bracket: next(bracketOf(service, activity)) }), player)
  }

  const access = 'player'
  return [
    route('GET /api/activities/:id/bracket', { access: 'visitor' }, ({ player, params }) =>
      bracketView(service, tournament(activities.findFor(player, params.id)), player),
    ),
    route(
      'PATCH /api/activities/:id/bracket/matches/:matchId',
      { access, body: z.object({ winnerParticipantId: z.string() }) },
      ({ player, params, body: { winnerParticipantId: winner } }) =>
        change(player, params.id, (bracket) =>
          decideMatch(bracket, idOfNamed(bracket, params.matchId, winner), winner),
        ),
    ),
    route(
      'PATCH /api/activities/:id/bracket/matches/:matchId/live',
      { access, body: z.object({ live: z.boolean() }) },
      ({ player, params, body }) =>
        change(player, params.id, (bracket) => setMatchLive(bracket, idOfNamed(bracket, params.matchId), body.live)),
    ),
    // Draws the bracket again from the present members.
    route('PATCH /api/activities/:id/bracket/reset', { access, body: z.object({}) }, ({ player, params }) =>
      change(player, params.id, () => undefined),
    ),
  ]
}
