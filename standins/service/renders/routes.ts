import { renderJobRequestSchema } from '../../../shared/style-packs/render-request.ts'
import { route, type Route } from '../http/router.ts'
import type { Service } from '../topics.ts'
import { quotePlan } from './quotes.ts'

export function renderRoutes({ renders, renderQuotes }: Service): Route[] {
  return [
    route(
      'POST /api/render-jobs',
      { access: 'player', body: renderJobRequestSchema, perMinute: 60 },
      ({ player, body }) => renders.start(player, body),
    ),
    route('GET /api/jobs/:id', { access: 'player' }, ({ player, params }) => renders.stateOf(player, params.id)),

    route('GET /api/render-quotes/unadopted', { access: 'player' }, ({ player }) => renderQuotes.unadopted(player)),
    route('GET /api/render-quotes/:id', { access: 'player' }, ({ player, params }) =>
      renderQuotes.started(player, params.id),
    ),
    route(
      'POST /api/render-quotes/:id/plan',
      { access: 'player', body: quotePlan, perMinute: 60 },
      ({ player, params, body }) => renderQuotes.plan(player, params.id, body),
    ),
    route('POST /api/render-quotes/:id/adopted', { access: 'player' }, ({ player, params }) =>
      renderQuotes.adopt(player, params.id),
    ),
  ]
}
