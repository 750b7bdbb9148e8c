import type { Store } from '../data/store.ts'
import { findGame, findGameById } from '../games/catalogue.ts'
import { gamePicture } from '../games/views.ts'
import type { Files } from '../media/files.ts'
import type { Player } from '../people/records.ts'
import type { LiveStreams } from '../streams/live-streams.ts'

interface Session {
  userId: string
  externalGameId: string
  startedAt: string
  seenAt: string
}

/** The desktop reports every minute. After this time without a report, the player has stopped playing. */
const SILENT_MS = 3 * 60_000
const EVENING_MS = 3 * 3_600_000

/** What players are currently playing, according to their desktop app or their stream. */
export function createNowPlaying({
  store,
  files,
  liveStreams,
  now,
}: {
  store: Store
  files: Files
  liveStreams: LiveStreams
  now: () => number
}) {
  const sessions = store.table<Session>('now-playing', ({ userId }) => userId)

  function gameOf(userId: string) {
    const session = sessions.get(userId)
    if (session && now() - Date.parse(session.seenAt) < SILENT_MS) {
      return { game: findGameById(session.externalGameId), startedAt: session.startedAt }
    }
    // The sample streams never end. They look as if they had begun this evening.
    const startedAt = new Date(Math.floor(now() / EVENING_MS) * EVENING_MS - 13 * 60_000).toISOString()
    return { game: findGame(liveStreams.get(userId)?.gameName), startedAt }
  }

  return {
    of(userId: string) {
      const { game, startedAt } = gameOf(userId)
      return game ? { gameName: game.name, imageUrl: gamePicture(files, game) ?? null, startedAt } : undefined
    },
    start({ userId }: Player, session: Pick<Session, 'externalGameId' | 'startedAt'>) {
      sessions.put({ userId, ...session, seenAt: new Date(now()).toISOString() })
    },
    stop({ userId }: Player) {
      sessions.remove((session) => session.userId === userId)
    },
  }
}
