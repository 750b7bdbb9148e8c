/*
 * Stores clip failure reports, reads and drops analytics events, confirms the staff role, and
 * serves the moments of a stream session to its owner. Reports and the marker status of a session
 * go through the store, while events leave no trace.
 */
import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { readBytes } from '../http/body.ts'
import { notFound } from '../http/refusal.ts'
import { reply, route, type Route } from '../http/router.ts'
import type { Service } from '../service.ts'

/**
 * The loose objects keep keys that aren't named here, so additional details of a failure are
 * stored with the report. One request carries one to eight reports.
 */
const clipFailures = z.object({
  note: z.string().max(2000).optional(),
  reports: z
    .array(z.looseObject({ id: z.string(), reason: z.string(), occurredAt: z.string() }))
    .min(1)
    .max(8),
})

const MAX_EVENTS_BYTES = 1024 * 1024

/** What clients send for staff to read, and staff's way in. */
export function reportRoutes({ store, now }: Service): Route[] {
  return [
    route(
      'POST /api/diagnostics/clip-failures',
      { access: 'player', body: clipFailures, perMinute: 10 },
      ({ player, body }) => {
        const createdAt = new Date(now()).toISOString()
        store.reports.put({ id: randomUUID(), kind: 'clip-failures', userId: player.userId, createdAt, content: body })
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
    route('GET /api/stream-sessions/:sessionId/moments', { access: 'player' }, ({ player, params }) => {
      const session = store.streamSessions.get(params.sessionId)
      // A missing session has an undefined owner, which never equals the player's id, so unknown
      // and foreign sessions get the same answer.
      if (session?.ownerId !== player.userId) throw notFound('stream')
      return { moments: session.moments, markerSyncStatus: session.markerSyncStatus }
    }),
    route('POST /api/stream-sessions/:sessionId/markers/sync', { access: 'player' }, ({ player, params }) => {
      const session = store.streamSessions.get(params.sessionId)
      if (session?.ownerId !== player.userId) throw notFound('stream')
      // The status depends only on whether the player has a twitch integration. It is stored, so
      // the moments route reports it from then on.
      const markerSyncStatus = player.integrations['twitch'] ? 'SYNCED' : 'NOT_LINKED'
      store.streamSessions.put({ ...session, markerSyncStatus })
      return { markerSyncStatus }
    }),
  ]
}
