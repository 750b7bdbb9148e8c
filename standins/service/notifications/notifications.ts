import { randomUUID } from 'node:crypto'
import type { Store } from '../data/store.ts'
import { notFound } from '../http/refusal.ts'
import type { People } from '../people/people.ts'
import type { Player } from '../people/records.ts'
import type { EventStreams } from './events.ts'
import type { Notification } from './records.ts'
import { sampleNotifications } from './samples.ts'

interface News {
  type: string
  title: string
  body?: string
  actorId?: string
  metadata?: Readonly<Record<string, unknown>>
}

interface NotificationsOptions {
  store: Store
  events: EventStreams
  people: People
  now: () => number
}

export type Notifications = ReturnType<typeof createNotifications>

/** What players are told, in their list and over their open event streams. */
export function createNotifications({ store, events, people, now }: NotificationsOptions) {
  const notifications = store.table<Notification>('notifications', ({ id }) => id, sampleNotifications)
  const timestamp = () => new Date(now()).toISOString()

  const create = (userId: string, { type, title, body = '', actorId, metadata = {} }: News): Notification => ({
    id: randomUUID(),
    userId,
    type,
    title,
    body,
    metadata,
    actorId,
    readAt: null,
    dismissedAt: null,
    createdAt: timestamp(),
    groupingKey: null,
  })

  function view({ userId, actorId, ...rest }: Notification) {
    const actor = people.card(actorId)
    const metadata = actor
      ? {
          actorUserId: actor.userId,
          actorDisplayName: actor.displayName,
          ...(actor.profilePictureLink && { actorAvatarUrl: actor.profilePictureLink }),
          ...rest.metadata,
        }
      : rest.metadata
    return { ...rest, targetUserId: userId, actor, metadata }
  }

  function findOwn(player: Player, id: string) {
    const found = notifications.get(id)
    if (found?.userId !== player.userId) throw notFound('notification')
    return found
  }

  return {
    view,
    /** Puts a notification into the player's list and sends it to their open streams. */
    notify(userId: string, news: News) {
      if (userId === news.actorId) return
      const row = notifications.put(create(userId, news))
      events.send(userId, { id: row.id, data: view(row) })
    },
    /** Tells the player's clients that something changed, without a notification. */
    signal(userId: string, type: string, metadata: News['metadata'] = {}) {
      events.send(userId, { data: view(create(userId, { type, title: '', metadata })) })
    },

    /** Newest first, without the dismissed ones. */
    listOf: (player: Player) =>
      notifications
        .filter(({ userId, dismissedAt }) => userId === player.userId && !dismissedAt)
        .toSorted((a, b) => b.createdAt.localeCompare(a.createdAt)),
    markRead(player: Player, id: string) {
      notifications.change(id, { readAt: findOwn(player, id).readAt ?? timestamp() })
    },
    dismiss(player: Player, id: string) {
      notifications.change(findOwn(player, id).id, { dismissedAt: timestamp() })
    },
    /** When it was sent, for a client that asks what it has missed since. */
    timeOf: (id: string) => notifications.get(id)?.createdAt,
    forget(player: Player) {
      notifications.remove(({ userId, actorId }) => userId === player.userId || actorId === player.userId)
    },
  }
}
