/*
 * Serves a player's notifications as a live stream and as pages, and keeps read marks, preferences
 * and push devices. Dismissing a notification only stamps it, and `feedOf` leaves stamped rows
 * out; the list, the unread count and the replay after a lost connection all read through it, so
 * they agree on what is there. Preferences are stored only once changed, with defaults filled in
 * on reading. Fixed paths such as `read-all` stand apart from those with an id, which check
 * ownership before they write.
 */
import { z } from 'zod'
import type { NotificationPreference } from '../data/records.ts'
import { notFound } from '../http/refusal.ts'
import { HANDLED, route, type Route } from '../http/router.ts'
import type { Service } from '../service.ts'

/** The kinds that players may switch off. */
const PREFERENCE_TYPES = [
  'CONNECTION_REQUEST',
  'CONNECTION_ACCEPTED',
  'NEW_FOLLOWER',
  'NEW_CONNECTION_POST',
  'POST_LIKED',
  'POST_COMMENTED',
  'COMMENT_LIKED',
  'COMMENT_REPLIED',
  'CONTENT_COMMENTED',
  'MENTIONED_IN_POST',
  'MENTIONED_IN_COMMENT',
  'MENTIONED_IN_CONTENT',
  'CLIP_SHARED',
  'CLIP_TRIM_FAILED',
  'CLOUD_STORAGE_REMOVAL_SCHEDULED',
  'CLOUD_STORAGE_CLIPS_REMOVED',
  'ACHIEVEMENT',
  'PLAYLIST_LIKE_MILESTONE',
  'NEWS_DIGEST',
  'NEWS_ARTICLE',
  'SWIPE_POOL_READY',
  'LIKED_GAME_PRICE_DROP',
  'COOP_GAME_MATCHED',
  'COOP_SESSION_STARTED',
  'GAME_CLAIM_APPROVED',
  'GAME_CLAIM_REJECTED',
  'RENDER_READY',
  'UPDATE_LOG',
  'ACTIVITY_APPLICATION_RECEIVED',
  'ACTIVITY_APPLICATION_ACCEPTED',
  'ACTIVITY_APPLICATION_DECLINED',
  'ACTIVITY_MEMBER_JOINED',
  'ACTIVITY_MEMBER_REMOVED',
  'ACTIVITY_ARCHIVED',
  'ACTIVITY_QUEUE_JOINED',
  'ACTIVITY_QUEUE_PROMOTED',
  'ACTIVITY_QUEUE_DECLINED',
]

/**
 * A kind outside the list fails the check of the whole body. A flag left out means "leave as it
 * is", not "off".
 */
const preferenceChange = z.object({
  updates: z.array(
    z.object({
      type: z.enum(PREFERENCE_TYPES),
      inAppEnabled: z.boolean().optional(),
      emailEnabled: z.boolean().optional(),
      pushEnabled: z.boolean().optional(),
    }),
  ),
})

export function notificationRoutes({ store, views, events, now }: Service): Route[] {
  const timestamp = () => new Date(now()).toISOString()

  /** Newest first. */
  const feedOf = (owner: string) =>
    store.notifications
      .filter(({ userId, dismissedAt }) => userId === owner && !dismissedAt)
      .toSorted((a, b) => b.createdAt.localeCompare(a.createdAt))

  // Dismissed rows are already gone from the feed, so an unread notification stops counting once
  // it is dismissed.
  const unreadCount = (userId: string) => feedOf(userId).filter(({ readAt }) => !readAt).length

  // An unknown id and somebody else's notification get the same answer, so the reply doesn't show
  // which ids exist.
  function ownOne(userId: string, id: string) {
    const found = store.notifications.get(id)
    if (found?.userId !== userId) throw notFound('notification')
    return found
  }

  // Gives one row for each kind, in list order, whether or not the player ever changed it.
  const preferencesOf = (userId: string) => ({
    rows: PREFERENCE_TYPES.map((type): Omit<NotificationPreference, 'userId'> => {
      // The defaults cover a missing row as well as a missing field: in-app and push are on, email
      // is off.
      const {
        inAppEnabled = true,
        emailEnabled = false,
        pushEnabled = true,
      } = store.preferences.get(`${userId} ${type}`) ?? {}
      return { type, inAppEnabled, emailEnabled, pushEnabled }
    }),
  })

  return [
    route('GET /api/notifications/events', { access: 'player' }, ({ player, request, response }) => {
      // Opened before the replay, because the missed rows are written to this same response.
      events.open(player.userId, response)
      // What came while the client was away, oldest first.
      const lastSeen = store.notifications.get(String(request.headers['last-event-id'] ?? ''))
      // Without a known last id there is nothing to compare with, so nothing is replayed. The
      // strict comparison keeps the last row seen from being sent again.
      const missed = lastSeen ? feedOf(player.userId).filter(({ createdAt }) => createdAt > lastSeen.createdAt) : []
      // The feed is newest first, hence the reversal. Each event carries its row's id, which a
      // browser's `EventSource` sends back as `last-event-id` when it reconnects.
      for (const row of missed.toReversed()) events.sendTo(response, { id: row.id, data: views.notification(row) })
      return HANDLED
    }),
    route('GET /api/notifications', { access: 'player' }, ({ player, query }) => {
      // A missing, zero or non-numeric limit becomes 20, and 500 is cut to 100.
      const limit = Math.min(Number(query.get('limit')) || 20, 100)
      const filter = query.get('filter') ?? 'ALL'
      // Anything but `ALL` and `UNREAD` is taken as a kind, so an unknown word gives an empty list
      // and not an error.
      const all = feedOf(player.userId).filter(({ type, readAt }) =>
        filter === 'ALL' ? true : filter === 'UNREAD' ? !readAt : type === filter,
      )
      // The cursor is the id of the last item already sent. If that is at index 19, the page
      // starts at 20; an id no longer in the list gives -1 + 1 = 0, the first page again. With 45
      // rows and a limit of 20, the pages start at 0, 20 and 40, and the last has no `nextCursor`.
      const start = query.has('cursor') ? all.findIndex(({ id }) => id === query.get('cursor')) + 1 : 0
      const items = all.slice(start, start + limit)
      const hasMore = start + limit < all.length
      return {
        items: items.map(views.notification),
        nextCursor: hasMore ? items.at(-1)?.id : null,
        hasMore,
        unreadCount: unreadCount(player.userId),
      }
    }),
    route('GET /api/notifications/unread-count', { access: 'player' }, ({ player }) => ({
      count: unreadCount(player.userId),
    })),
    route('PATCH /api/notifications/read-all', { access: 'player' }, ({ player }) => {
      // Rows read earlier keep their first time. `feedOf` returns a new array, so writing to the
      // store doesn't disturb the loop.
      for (const row of feedOf(player.userId)) store.notifications.put({ ...row, readAt: row.readAt ?? timestamp() })
    }),
    route('GET /api/notifications/preferences', { access: 'player' }, ({ player }) => preferencesOf(player.userId)),
    route('PATCH /api/notifications/preferences', { access: 'player', body: preferenceChange }, ({ player, body }) => {
      const current = new Map(preferencesOf(player.userId).rows.map((row) => [row.type, row]))
      for (const { type, ...change } of body.updates) {
        const row = current.get(type)
        // The map and the accepted kinds come from the same list, so this mainly satisfies the
        // type of `Map.get`.
        if (!row) continue
        // Stores a full row, with the flags left out filled from the current ones. Sending only
        // `emailEnabled: true` for an untouched kind stores all three as true.
        store.preferences.put({
          userId: player.userId,
          type,
          inAppEnabled: change.inAppEnabled ?? row.inAppEnabled,
          emailEnabled: change.emailEnabled ?? row.emailEnabled,
          pushEnabled: change.pushEnabled ?? row.pushEnabled,
        })
      }
      return preferencesOf(player.userId)
    }),
    route('PATCH /api/notifications/:id/read', { access: 'player' }, ({ player, params: { id } }) => {
      // `ownOne` runs while the arguments are worked out, so a foreign id throws before anything
      // changes. A second call keeps the first reading time.
      store.notifications.change(id, { readAt: ownOne(player.userId, id).readAt ?? timestamp() })
    }),
    route('DELETE /api/notifications/:id', { access: 'player' }, ({ player, params: { id } }) => {
      store.notifications.change(ownOne(player.userId, id).id, { dismissedAt: timestamp() })
    }),
    route('DELETE /api/notifications', { access: 'player' }, ({ player }) => {
      for (const { id } of feedOf(player.userId)) store.notifications.change(id, { dismissedAt: timestamp() })
    }),
    route(
      'POST /api/notifications/devices',
      { access: 'player', body: z.object({ token: z.string().min(1).max(500), platform: z.enum(['IOS', 'ANDROID']) }) },
      ({ player, body }) => void store.devices.put({ ...body, userId: player.userId }),
    ),
    route(
      'POST /api/notifications/devices/unregister',
      { access: 'player', body: z.object({ token: z.string().min(1) }) },
      ({ player, body }) => {
        // Both must match, so a player can't unregister a device that belongs to another account
        // by knowing its token.
        store.devices.remove(({ token, userId }) => token === body.token && userId === player.userId)
      },
    ),
  ]
}
