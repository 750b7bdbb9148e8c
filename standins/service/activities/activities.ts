import type { Store } from '../data/store.ts'
import { findGameById } from '../games/catalogue.ts'
import { gamePicture } from '../games/views.ts'
import { notFound } from '../http/refusal.ts'
import type { Files } from '../media/files.ts'
import type { People } from '../people/people.ts'
import { sampleActivities } from './samples.ts'

/** Players look for others to play with. */
export interface Activity {
  id: string
  hostId: string
  externalGameId: string
  title: string
  description: string
  privacy: 'PUBLIC' | 'APPLICATION'
  expiresAt: string
  joinedCount: number
  desiredMemberCount: number
}

export type Activities = ReturnType<typeof createActivities>

export function createActivities({ store, files, people }: { store: Store; files: Files; people: People }) {
  const activities = store.table<Activity>('activities', ({ id }) => id, sampleActivities)

  return {
    get: (id: string) => activities.get(id),
    find(id: string) {
      const found = activities.get(id)
      if (!found) throw notFound('activity')
      return found
    },
    view({ hostId, externalGameId, ...activity }: Activity) {
      const game = findGameById(externalGameId)
      return {
        ...activity,
        host: people.card(hostId),
        game: game && {
          gameId: externalGameId,
          gameTitle: game.name,
          coverImageLink: gamePicture(files, game) ?? null,
          pathlumeEligible: game.picture !== undefined,
        },
      }
    },
  }
}
