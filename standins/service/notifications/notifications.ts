import { randomUUID } from 'node:crypto'
import type { DailyCounts } from '../data/daily-counts.ts'
import type { Store } from '../data/store.ts'
import { notFound } from '../http/refusal.ts'
import type { Mailbox } from '../mail/mailbox.ts'
import type { People } from '../people/people.ts'
import type { Player } from '../people/records.ts'
import { noticeTexts, type NoticeName } from '../texts/notice-texts.ts'
import type { EventStreams } from './events.ts'
import type { Preferences } from './preferences.ts'
import type { Notification, Quoted } from './records.ts'
import { sampleNotifications } from './samples.ts'
import { createToldToday } from './told-today.ts'

interface News {
  type: string
  /** The text to use, and the values for its placeholders. */
  notice?: NoticeName
  values?: Readonly<Record<string, string>>
  title?: string
  /** A text by another player, exactly as written. */
  body?: string
  actorId?: string
  /** The player whose limits apply, for notifications that show no actor. */
  causedBy?: string
  metadata?: Readonly<Record<string, unknown>>
  /**
   * The content that the notification is about. Only players who may see it are notified, and the notification is
   * removed with it.
   */
  quoted?: Quoted
  /**
   * For acts that can be undone and repeated, such as a like: the id of their target. There is only one notification a
   * day for each.
   */
  oncePerDay?: string | undefined
  /** The page that the mail links to. By default, this is the list of notifications. */
  path?: string
}

interface NotificationsOptions {
  store: Store
  events: EventStreams
  people: People
  preferences: Preferences
  mailbox: Mailbox
  dailyCounts: DailyCounts
  maySee: (player: Player, quoted: Quoted) => boolean
  now: () => number
}

export type Notifications = ReturnType<typeof createNotifications>

/** Notifies players: in their list, over their open connections, and by mail. */
export function createNotifications(options: NotificationsOptions) {
  const { store, events, people, preferences, mailbox, maySee, now } = options
  const notifications = store.table<Notification>('notifications', ({ id }) => id, sampleNotifications)
  const isNews = createToldToday(options)
  const timestamp = () => new Date(now()).toISOString()

  function create(userId: string, news: News): Notification {
    const { type, notice, values, title = '', body = '', actorId, metadata = {}, quoted } = news
    return {
      id: randomUUID(),
      userId,
      type,
      notice,
      values,
      title,
      body,
      metadata,
      actorId,
      quoted,
      readAt: null,
      dismissedAt: null,
      createdAt: timestamp(),
      groupingKey: null,
    }
  }

  /** Adds the texts in the player's language. */
  function written({ userId, notice, values, ...rest }: Notification) {
    if (!notice) return rest
    const { title, subject, summary, body = rest.body } = noticeTexts(people.find(userId).locale, notice, values)
    const about = subject ?? people.card(rest.actorId)?.displayName
    const metadata = { ...rest.metadata, ...(subject && { subject }), ...(summary && { summary }) }
    return { ...rest, title: title ?? `${about} ${summary}`, body, metadata }
  }

  function view(notification: Notification) {
    const { actorId, quoted: _, ...rest } = written(notification)
    const actor = people.card(actorId)
    const metadata = actor
      ? {
          actorUserId: actor.userId,
          actorDisplayName: actor.displayName,
          ...(actor.profilePictureLink && { actorAvatarUrl: actor.profilePictureLink }),
          ...rest.metadata,
        }
      : rest.metadata
    return { ...rest, targetUserId: notification.userId, actor, metadata }
  }

  function findOwn(player: Player, id: string) {
    const found = notifications.get(id)
    if (found?.userId !== player.userId) throw notFound('notification')
    return found
  }

  /** Players get no notifications from players with whom there is a block, nor about content that they may not see. */
  const mayHear = (player: Player, { actorId, quoted }: Pick<Notification, 'actorId' | 'quoted'>) =>
    (!actorId || people.maySee(player, actorId)) && (!quoted || maySee(player, quoted))

  /** Sends an event that clients react to without showing it. */
  function signal(userId: string, news: News) {
    events.send(userId, { data: view({ ...create(userId, news), dismissedAt: timestamp() }) })
  }

  /** Also takes them out of lists that are open. */
  function takeBack(isGone: (row: Notification) => boolean) {
    const taken = notifications.filter(isGone)
    const ids = new Set(taken.map(({ id }) => id))
    notifications.remove(({ id }) => ids.has(id))
    for (const { id, userId } of taken) {
      signal(userId, { type: 'NOTIFICATION_REMOVED', metadata: { notificationId: id } })
    }
  }

  return {
    view,
    /** Adds a notification to the player's list, and sends it to their clients and by mail, if they want that. */
    notify(userId: string, news: News) {
      const { type } = news
      if (userId === news.actorId || !people.card(userId) || !mayHear(people.find(userId), news)) return
      const row = create(userId, news)
      const isListed = preferences.isWanted(userId, type, 'inApp')
      if (!isNews(userId, news)) {
        // Every open request is in the list. An earlier one was removed from it when the request was withdrawn.
        if (type === 'CONNECTION_REQUEST' && isListed) notifications.put(row)
        return signal(userId, news)
      }
      const email = people.emailOf(userId)
      if (email && preferences.isWanted(userId, type, 'email')) {
        const { title, body } = written(row)
        const label = noticeTexts(people.find(userId).locale, news.notice ?? 'any').link
        mailbox.send(userId, email, {
          subject: title,
          text: body,
          link: { label, path: news.path ?? '/notifications' },
        })
      }
      if (!isListed) return signal(userId, news)
      notifications.put(row)
      events.send(userId, { id: row.id, data: view(row) })
    },
    /** Tells the player's clients that something has changed, without a notification. */
    signal(userId: string, type: string, metadata: News['metadata'] = {}) {
      signal(userId, { type, metadata })
    },
    /** Removes quotes of deleted content. */
    withdraw: (type: Quoted['type'], ids: ReadonlySet<string>) =>
      takeBack(({ quoted }) => quoted?.type === type && ids.has(quoted.id)),
    /** Replaces the quoted text after its author has edited it. */
    requote(type: string, quoted: Quoted, body: string) {
      const quoting = notifications.filter((row) => row.type === type && row.quoted?.id === quoted.id)
      for (const { id } of quoting) notifications.change(id, { body })
    },
    /** Removes the notification of a request that was answered or withdrawn. */
    withdrawRequest: (id: string) => takeBack(({ metadata }) => metadata['requestId'] === id),

    /** Newest first, without the dismissed ones. */
    listOf: (player: Player) =>
      notifications
        .filter((row) => row.userId === player.userId && !row.dismissedAt && mayHear(player, row))
        .toSorted((a, b) => b.createdAt.localeCompare(a.createdAt)),
    markRead(player: Player, id: string) {
      notifications.change(id, { readAt: findOwn(player, id).readAt ?? timestamp() })
    },
    dismiss(player: Player, id: string) {
      notifications.change(findOwn(player, id).id, { dismissedAt: timestamp() })
    },
    /** The time of a notification, for a client that asks what it has missed since then. */
    timeOf: (id: string) => notifications.get(id)?.createdAt,
    forget(player: Player) {
      notifications.remove(({ userId, actorId }) => userId === player.userId || actorId === player.userId)
    },
  }
}
