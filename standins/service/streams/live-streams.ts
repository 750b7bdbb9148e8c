/*
 * Keeps the streams that are live, one per player, and shapes them for clients. The table begins
 * with three samples, `openTo` picks the streams that a viewer may see, and `view` turns a stored
 * record into the form that is sent.
 */
import type { Store } from '../data/store.ts'
import { findGame } from '../games/catalogue.ts'
import type { Files } from '../media/files.ts'
import type { People } from '../people/people.ts'
import type { Viewer } from '../people/records.ts'
import { idOf } from '../people/samples.ts'

export interface LiveStream {
  userId: string
  twitchLogin: string
  streamTitle: string
  picture: string
  viewerCount: number
  gameName: string
}

const samples: readonly [player: string, title: string, picture: string, viewers: number, game: string][] = [
  ['okto_9', 'No flask, no map, day 12', 'emberwake-2', 1834, 'Emberwake'],
  ['IlseVanDoorn', 'Paying off the ship, slowly', 'debt-1', 412, 'Orbital Debt'],
  ['Yukimi_雪見', '深夜の峠 / late-night runs', 'driftline-1', 96, 'Driftline 88'],
]

/**
 * Runs the names through `idOf`, so that each stream belongs to the sample player of that name.
 * The login is that ID with `player-` replaced by `kestova_`.
 */
const sampleStreams = (): LiveStream[] =>
  samples.map(([player, streamTitle, picture, viewerCount, gameName]) => ({
    userId: idOf(player),
    twitchLogin: `kestova_${idOf(player).replace('player-', '')}`,
    streamTitle,
    picture: `pictures/${picture}.webp`,
    viewerCount,
    gameName,
  }))

export type LiveStreams = ReturnType<typeof createLiveStreams>

export function createLiveStreams({ store, files, people }: { store: Store; files: Files; people: People }) {
  const streams = store.table<LiveStream>('live-streams', ({ userId }) => userId, sampleStreams)

  return {
    get: (userId: string) => streams.get(userId),
    /** Most viewers first. */
    openTo: (viewer: Viewer) =>
      streams.filter(({ userId }) => people.mayRead(viewer, userId)).toSorted((a, b) => b.viewerCount - a.viewerCount),
    // `userId` and `picture` are taken out before the rest is copied, so the answer holds the
    // owner's card and a full address in their place. A game that isn't in the catalogue gives
    // `null`.
    view({ userId, picture, ...stream }: LiveStream) {
      return {
        ...stream,
        // Clients insert the size that they need, although the samples only have one.
        thumbnailUrl: `${files.address(picture)}&size={width}x{height}`,
        externalGameId: findGame(stream.gameName)?.externalGameId ?? null,
        streamer: people.ownerCard(userId),
      }
    },
  }
}
