import { z } from 'zod'
import { readBytes } from '../http/body.ts'
import { reply, route, type Route } from '../http/router.ts'

/** What people did with a piece of content, and for how long. */
const engagement = z.object({
  entityId: z.string().max(200),
  entityType: z.enum(['POST', 'GAME', 'PLAYLIST', 'ARTICLE']),
  eventType: z.enum(['IMPRESSION', 'CLICK', 'VOTE', 'DETAIL_VIEW', 'DETAIL_DWELL_MS', 'WATCH_MS']),
  sessionId: z.string().max(100),
  valueMs: z.number().int().nonnegative().optional(),
})

const MAX_EVENTS_BYTES = 1024 * 1024

/** What clients send for staff to read, and staff's way in. */
export function reportRoutes(): Route[] {
  return [
    // Each client asks at its start, so a player without a role is no error.
    route('GET /api/management', { access: 'player' }, ({ player: { consoleRole: role } }) => role && { role }),
    // Events arrive as JSON, as text from a closing page, or not at all; nobody looks at them here.
    route('POST /analytics/:path*', { access: 'anyone' }, async ({ request }) => {
      await readBytes(request, MAX_EVENTS_BYTES)
      return reply(202)
    }),
    route(
      'POST /api/analytics/events/batch',
      { access: 'visitor', body: z.object({ events: z.array(engagement).min(1).max(5000) }) },
      () => reply(202),
    ),
  ]
}
