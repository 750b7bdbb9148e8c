import { ask } from '../../core/service/ask.ts'

/** Both calls reject if the service refuses them or doesn't answer. */
export const streamSessionsApi = () => ({
  getStreamSessionMoments: (sessionId: string) =>
    ask(
      'GET /api/stream-sessions/:sessionId/moments',
      { sessionId },
      { needs: { moments: [{ externalId: '', offsetMs: 0, kind: '' }] } },
    ),
  requestMarkerSync: (sessionId: string) => ask('POST /api/stream-sessions/:sessionId/markers/sync', { sessionId }),
})
