/*
 * Supplies the one stream that the table of streams starts with.
 */
import { idOf } from '../people/samples.ts'
import type { StreamSession } from './records.ts'

/**
 * The 9000 seconds match the two and a half hours from start to end. The moments are in order of
 * offsetMs, as keepMoments would leave them.
 */
export const sampleStreamSessions = (): StreamSession[] => [
  {
    sessionId: 'stream-1',
    ownerId: idOf('mirelle'),
    clientSessionId: 'sample-stream-1',
    startedAt: '2026-04-18T19:00:00.000Z',
    endedAt: '2026-04-18T21:30:00.000Z',
    durationSec: 9000,
    status: 'READY',
    gameNames: ['Emberwake'],
    markerSyncStatus: 'SYNCED',
    moments: [
      { externalId: 'moment-1', offsetMs: 42_000, source: 'GEP', kind: 'kill', label: null },
      { externalId: 'moment-2', offsetMs: 95_500, source: 'TWITCH_MARKER', kind: 'marker', label: 'the jump' },
      { externalId: 'moment-3', offsetMs: 131_200, source: 'SOCIAL', kind: 'laughter', label: null },
    ],
  },
]
