/*
 * Builds notification rows and sends them to a player's open streams. A notification is stored
 * first and then sent, while a signal uses the same shape but leaves no trace in the store.
 */
import { randomUUID } from 'node:crypto'
import type { Store } from './data/store.ts'
import type { EventStreams } from './events.ts'
import type { Views } from './views.ts'

interface News {
  type: string
  title: string
  body?: string
  actorId?: string
  metadata?: Readonly<Record<string, unknown>>
}

export interface Notifier {
  /** Puts a notification into the player's list and sends it to their open streams. */
  notify(userId: string, news: News): void
  /** Tells the player's clients that something changed, without a notification. */
  signal(userId: string, type: string, metadata?: Readonly<Record<string, unknown>>): void
}

interface NotifierOptions {
  store: Store
  events: EventStreams
  views: Views
  now: () => number
}

export function createNotifier({ store, events, views, now }: NotifierOptions): Notifier {
  const create = (userId: string, { type, title, body = '', actorId, metadata = {} }: News) => ({
    id: randomUUID(),
    userId,
    type,
    title,
    body,
    metadata,
    actorId,
    readAt: null,
    dismissedAt: null,
    createdAt: new Date(now()).toISOString(),
    groupingKey: null,
  })

  return {
    notify(userId, news) {
      // Players aren't notified of their own acts. News without an actorId passes.
      if (userId === news.actorId) return
      // What is sent is the stored row, so the event's id can be found in the list later.
      const row = store.notifications.put(create(userId, news))
      events.send(userId, { id: row.id, data: views.notification(row) })
    },
    signal(userId, type, metadata = {}) {
      // This row isn't stored, so the event goes out without an id that a client could name when
      // it reconnects.
      const row = create(userId, { type, title: '', metadata })
      events.send(userId, { data: views.notification(row) })
    },
  }
}
