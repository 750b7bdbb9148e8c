/*
 * Maps HTTP calls about render jobs and render quotes to the renders and renderQuotes services,
 * and decides nothing itself. A job is started with a checked body and then asked for by its id,
 * while a quote is read, planned and adopted by its id.
 */
import { z } from 'zod'
import { renderJobRequestSchema } from '../../../shared/style-packs/render-request.ts'
import { route, type Route } from '../http/router.ts'
import type { Service } from '../topics.ts'
import { quotePlan } from './quotes.ts'

export function renderRoutes({ renders, renderQuotes }: Service): Route[] {
  // Every handler passes the player along, so that the services can tell whose job or quote is
  // meant.
  return [
    route(
      'POST /api/render-jobs',
      { access: 'player', body: renderJobRequestSchema, perMinute: 60 },
      ({ player, body }) => renders.start(player, body),
    ),
    route('GET /api/jobs/:jobId', { access: 'player' }, ({ player, params }) => renders.stateOf(player, params.jobId)),

    route('GET /api/render-quotes/unadopted', { access: 'player' }, ({ player }) => renderQuotes.unadopted(player)),
    route('GET /api/render-quotes/:quoteId', { access: 'player' }, ({ player, params }) =>
      renderQuotes.started(player, params.quoteId),
    ),
    route(
      'POST /api/render-quotes/:quoteId/plan',
      { access: 'player', body: quotePlan, perMinute: 60 },
      ({ player, params, body }) => renderQuotes.plan(player, params.quoteId, body),
    ),
    route('POST /api/render-quotes/:quoteId/adopted', { access: 'player', body: z.object({}) }, ({ player, params }) =>
      renderQuotes.adopt(player, params.quoteId),
    ),
  ]
}
