import { z } from 'zod'
import { readBytes } from '../http/body.ts'
import { reply, route, type Route } from '../http/router.ts'
import type { Service } from '../topics.ts'

const clipFailures = z.object({
  note: z.string().max(2000).optional(),
  reports: z
    .array(z.looseObject({ id: z.string(), reason: z.string(), occurredAt: z.string() }))
    .min(1)
    .max(8),
})

const MAX_EVENTS_BYTES = 1024 * 1024

/** What clients send for staff to read, and staff's way in. */
export function reportRoutes({ reports }: Service): Route[] {
  return [
    route(
      'POST /api/diagnostics/clip-failures',
      { access: 'player', body: clipFailures, perMinute: 10 },
      ({ player, body }) => {
        reports.file(player, 'clip-failures', body)
        return reply(201)
      },
    ),
    route('GET /api/management', { access: 'staff' }, () => ({ role: 'admin' })),
    // Events arrive as JSON, as text from a closing page, or not at all; nobody looks at them here.
    ...(['POST /analytics/:path*', 'POST /api/analytics/events/batch'] as const).map((name) =>
      route(name, { access: 'anyone' }, async ({ request }) => {
        await readBytes(request, MAX_EVENTS_BYTES)
        return reply(202)
      }),
    ),
  ]
}
