import { randomUUID } from 'node:crypto'
import type { Store } from '../data/store.ts'
import { notFound } from '../http/refusal.ts'
import type { Mailbox } from '../mail/mailbox.ts'
import type { Letter } from '../mail/records.ts'
import type { People } from '../people/people.ts'
import type { Player } from '../people/records.ts'
import type { EventStreams } from './events.ts'
import type { Preferences } from './preferences.ts'
import type { Notification } from './records.ts'
import { sampleNotifications } from './samples.ts'

interface News {
  type: string
  title: string
  body?: string
  actorId?: string
  metadata?: Readonly<Record<string, unknown>>
  /** Where its mail leads; to the player's notifications without. */
  link?: Letter['link']
}

interface NotificationsOptions {
  store: Store
  events: EventStreams
  people: People
  preferences: Preferences
  mailbox: Mailbox
  now: () => number
}

export type Notifications = ReturnType<typeof createNotifications>

/** What players are told, in their list, over their open event streams and by mail. */
export function createNotifications(options: NotificationsOptions) {
  const { store, events, people, preferences, mailbox, now } = options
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
    /** Puts a notification into the player's list, sends it to their open streams and mails it, as far as they want that. */
    notify(userId: string, news: News) {
      if (userId === news.actorId) return
      const email = people.emailOf(userId)
      if (email && preferences.isWanted(userId, news.type, 'email')) {
        const { link = { label: 'Open Kestova', path: '/notifications' } } = news
        mailbox.send(userId, email, { subject: news.title, text: news.body ?? '', link })
      }
      if (!preferences.isWanted(userId, news.type, 'inApp')) return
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
