import { notFound } from '../http/refusal.ts'
import { route, type Route } from '../http/router.ts'
import type { Player } from '../people/records.ts'
import type { Service } from '../topics.ts'
import type { StreamSession } from './records.ts'
import { sampleStreamSessions } from './samples.ts'

export function streamRoutes({ store }: Service): Route[] {
  const sessions = store.table<StreamSession>('stream-sessions', ({ sessionId }) => sessionId, sampleStreamSessions)

  function findOwn(player: Player, id: string) {
    const session = sessions.get(id)
    if (session?.ownerId !== player.userId) throw notFound('stream')
    return session
  }

  return [
    route('GET /api/stream-sessions/:sessionId/moments', { access: 'player' }, ({ player, params }) => {
      const { moments, markerSyncStatus } = findOwn(player, params.sessionId)
      return { moments, markerSyncStatus }
    }),
    route('POST /api/stream-sessions/:sessionId/markers/sync', { access: 'player' }, ({ player, params }) => {
      const markerSyncStatus = player.integrations['twitch'] ? 'SYNCED' : 'NOT_LINKED'
      sessions.put({ ...findOwn(player, params.sessionId), markerSyncStatus })
      return { markerSyncStatus }
    }),
  ]
}
