import { z } from 'zod'
import { readBytes } from '../http/body.ts'
import { reply, route, type Route } from '../http/router.ts'

/** What a player did with some content, and for how long. */
const engagement = z.object({
  entityId: z.string().max(200),
  entityType: z.enum(['POST', 'GAME', 'PLAYLIST', 'ARTICLE']),
  eventType: z.enum(['IMPRESSION', 'CLICK', 'VOTE', 'DETAIL_VIEW', 'DETAIL_DWELL_MS', 'WATCH_MS']),
  sessionId: z.string().max(100),
  valueMs: z.number().int().nonnegative().optional(),
})

const MAX_EVENTS_BYTES = 1024 * 1024

/** Statistics and reports that clients send, and the start of the management console. */
export function reportRoutes(): Route[] {
  return [
    // Every client asks this when it starts, so a player without a role gets an empty answer instead of an error.
    route('GET /api/management', { access: 'player' }, ({ player: { consoleRole: role } }) => role && { role }),
    // Reads events in any form, because a closing page sends them as text, and ignores them.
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
