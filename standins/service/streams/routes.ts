/*
 * Registers the HTTP routes through which a player's computer records its streams and their
 * clip-worthy moments. Zod schemas check the bodies first, then findOwn fetches the stream and
 * makes sure that it belongs to the caller. Both routes that receive moments end in keepMoments,
 * which merges, sorts and stores them and then lets forgetOldest trim the player's streams to a
 * shared size limit. Streams live in the table "stream-sessions" and are replaced by changed
 * copies. The two routes about Twitch answer from the player's integrations and the stored stream
 * alone.
 */
import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { defined } from '../../../shared/defined.ts'
import { notFound } from '../http/refusal.ts'
import { route, type Route } from '../http/router.ts'
import type { Player } from '../people/records.ts'
import type { Service } from '../topics.ts'
import type { StreamMoment, StreamSession } from './records.ts'
import { sampleStreamSessions } from './samples.ts'

const WEEK_MS = 7 * 24 * 3600_000
/** What the moments of all streams of a player may take together, as JSON. That is enough for 30,000 of them. */
const MOST_MOMENT_LETTERS = 10_000_000
/**
 * JSON leaves out undefined fields, so an answer built from this carries only its status.
 */
const NO_ARCHIVE = { videoId: undefined, createdAt: undefined, durationSec: undefined }

const newSession = z.object({
  clientSessionId: z.string().min(1).max(200),
  startedAt: z.iso.datetime(),
  obsVersion: z.string().max(50).optional(),
  deviceId: z.string().max(200).optional(),
})
const sessionPatch = z.object({
  endedAt: z.iso.datetime().optional(),
  durationSec: z
    .int()
    .min(0)
    .max(WEEK_MS / 1000)
    .optional(),
  status: z.enum(['RECORDING', 'PROCESSING', 'READY', 'FAILED']).optional(),
  gameNames: z.array(z.string().max(100)).max(20).optional(),
  platform: z.enum(['TWITCH']).optional(),
})
/**
 * A moment without a label gets null, so stored moments have the field either way.
 */
const sentMoment = z.object({
  externalId: z.string().min(1).max(120),
  occurredAt: z.iso.datetime(),
  offsetMs: z.int().min(0).max(WEEK_MS),
  kind: z.string().max(48),
  label: z.string().max(200).nullable().default(null),
  payload: z.string().max(4000).optional(),
})
/**
 * SOCIAL is not accepted here, because those moments have their own route, which replaces them as
 * a set.
 */
const sentMoments = z.object({
  moments: z.array(sentMoment.extend({ source: z.enum(['GEP', 'TWITCH_MARKER', 'HOTKEY']).default('GEP') })).max(500),
})
const socialMoments = z.object({ moments: z.array(sentMoment.extend({ source: z.literal('SOCIAL') })).max(5000) })

/**
 * Trimming runs after each upload and looks at all of the player's moments, so the length is
 * remembered per object. A moment that arrives again is a new object and is measured anew.
 */
const measured = new WeakMap<StreamMoment, number>()
function lettersOf(moment: StreamMoment) {
  const letters = measured.get(moment) ?? JSON.stringify(moment).length
  measured.set(moment, letters)
  return letters
}

export function streamRoutes({ store }: Service): Route[] {
  const sessions = store.table<StreamSession>('stream-sessions', ({ sessionId }) => sessionId, sampleStreamSessions)

  // A stream that doesn't exist and one of another player give the same refusal, so the answer
  // doesn't reveal which ids are in use.
  function findOwn(player: Player, id: string) {
    const session = sessions.get(id)
    if (session?.ownerId !== player.userId) throw notFound('stream')
    return session
  }

  /**
   * If a moment is sent again, it replaces the first version. Those for which there is no room are not refused, because
   * the player's computer would send them again at each start.
   */
  function keepMoments(session: StreamSession, known: readonly StreamMoment[], sent: readonly StreamMoment[]) {
    // The later entry wins in a Map, so the sent moments must come after the known ones. With a
    // and b known and b and c sent, the result is a, the new b, and c.
    const moments = new Map([...known, ...sent].map((moment) => [moment.externalId, moment]))
    sessions.put({ ...session, moments: [...moments.values()].toSorted((a, b) => a.offsetMs - b.offsetMs) })
    // This reads the streams from the table, so it must come after the put, or the new moments
    // would not count.
    forgetOldest(session.ownerId)
    // Counts what was sent, including repeats and moments that were dropped at once for lack of
    // room.
    return { count: sent.length }
  }

  /** Keeps as many moments of the player as there is room for, first those of the newest streams. */
  function forgetOldest(playerId: string) {
    let room = MOST_MOMENT_LETTERS
    const own = sessions.filter(({ ownerId }) => ownerId === playerId)
    for (const { sessionId, moments } of own.toSorted((a, b) => b.startedAt.localeCompare(a.startedAt))) {
      // Room keeps falling and never recovers. After the first moment that doesn't fit, all later
      // ones go too, even small ones and those of older streams. Within the stream where it runs
      // out, the moments with the lowest offsets stay.
      const kept = moments.filter((moment) => (room -= lettersOf(moment)) >= 0)
      if (kept.length < moments.length) sessions.change(sessionId, { moments: kept })
    }
  }

  return [
    route('POST /api/stream-sessions', { access: 'player', body: newSession, perMinute: 60 }, ({ player, body }) => {
      const { clientSessionId, startedAt } = body
      // Makes the call repeatable: a computer that sends the same clientSessionId again gets the
      // id of the existing stream, whose startedAt stays as it was.
      const known = sessions.find((each) => each.ownerId === player.userId && each.clientSessionId === clientSessionId)
      const session = known ?? {
        sessionId: randomUUID(),
        ownerId: player.userId,
        clientSessionId,
        startedAt,
        status: 'RECORDING',
        gameNames: [],
        markerSyncStatus: 'PENDING',
        moments: [],
      }
      if (!known) sessions.put(session)
      return { streamSessionId: session.sessionId }
    }),
    route('PATCH /api/stream-sessions/:sessionId', { access: 'player', body: sessionPatch }, (request) => {
      const session = findOwn(request.player, request.params.sessionId)
      // The schema drops unknown keys, so a body can't change the owner, the ids or the moments.
      // The moments are left out of the answer.
      const { moments: _, ...view } = sessions.put({ ...session, ...defined(request.body) })
      return view
    }),
    route('GET /api/stream-sessions/:sessionId/moments', { access: 'player' }, ({ player, params }) => {
      const { moments, markerSyncStatus } = findOwn(player, params.sessionId)
      return { moments, markerSyncStatus }
    }),
    route(
      'POST /api/stream-sessions/:sessionId/moments',
      { access: 'player', body: sentMoments },
      ({ player, params, body }) => {
        const session = findOwn(player, params.sessionId)
        return keepMoments(session, session.moments, body.moments)
      },
    ),
    route(
      'POST /api/stream-sessions/:sessionId/social-moments',
      { access: 'player', body: socialMoments },
      ({ player, params, body }) => {
        const session = findOwn(player, params.sessionId)
        // The sent list takes the place of all earlier SOCIAL moments, so an empty list removes
        // them. Moments from other sources stay unless a sent one has the same externalId.
        const others = session.moments.filter(({ source }) => source !== 'SOCIAL')
        return keepMoments(session, others, body.moments)
      },
    ),
    route('POST /api/stream-sessions/:sessionId/markers/sync', { access: 'player' }, ({ player, params }) => {
      const markerSyncStatus = player.integrations['twitch'] ? 'SYNCED' : 'NOT_LINKED'
      sessions.put({ ...findOwn(player, params.sessionId), markerSyncStatus })
      return { markerSyncStatus }
    }),
    route(
      'POST /api/stream-sessions/:sessionId/twitch-archive',
      { access: 'player', body: z.object({}) },
      ({ player, params }) => {
        const { startedAt, endedAt, durationSec } = findOwn(player, params.sessionId)
        // The order matters: a player without Twitch gets NOT_LINKED even while the stream is
        // still running.
        if (!player.integrations['twitch']) return { ...NO_ARCHIVE, status: 'NOT_LINKED' as const }
        if (endedAt === undefined) return { ...NO_ARCHIVE, status: 'LIVE' as const }
        // Any number works, because the stand-in for Twitch has a video for each.
        const videoId = String(Date.parse(startedAt))
        return { status: 'FOUND' as const, videoId, createdAt: startedAt, durationSec: durationSec ?? null }
      },
    ),
  ]
}
