/*
 * Answers a player's requests about notifications: a live stream, a paged list, read marks,
 * dismissals, preferences and phones. The stream's replay, the list and the unread count read the
 * same rows through notifications.listOf, and the bulk routes repeat the single action for each id
 * in it. Preferences pass through a schema before they are changed. The devices table is the one
 * store that is handled here directly, and registering a phone also trims the player's older ones.
 */
import { z } from 'zod'
import { defined } from '../../../shared/defined.ts'
import { channelsOfKinds } from '../../../shared/notification-channels.ts'
import { HANDLED, route, type Route } from '../http/router.ts'
import type { Player } from '../people/records.ts'
import type { Service } from '../topics.ts'
import type { Device } from './records.ts'

/** Of one player. Earlier ones are forgotten. */
const MOST_DEVICES = 20

/**
 * Kinds outside channelsOfKinds are refused here, so preferences.change gets no unknown type from
 * this route. A flag may be absent, which means that it stays as it is.
 */
const preferenceChange = z.object({
  updates: z
    .array(
      z.object({
        type: z.enum(Object.keys(channelsOfKinds)),
        inAppEnabled: z.boolean().optional(),
        emailEnabled: z.boolean().optional(),
        pushEnabled: z.boolean().optional(),
      }),
    )
    .max(200),
})

export function notificationRoutes({ store, notifications, preferences, events }: Service): Route[] {
  const devices = store.table<Device>('devices', ({ token }) => token)

  const unreadCount = (player: Player) => notifications.listOf(player).filter(({ readAt }) => !readAt).length

  return [
    route('GET /api/notifications/events', { access: 'player' }, ({ player, request, response }) => {
      // The stream has to be open before the missed rows are written to it.
      events.open(player.userId, response)
      // Sends what the client has missed, oldest first.
      const lastSeen = notifications.timeOf(String(request.headers['last-event-id'] ?? ''))
      // Both times are compared as text, which works for ISO strings of the same format. Without a
      // known time for the last seen id, nothing is replayed.
      const missed = lastSeen ? notifications.listOf(player).filter(({ createdAt }) => createdAt > lastSeen) : []
      for (const row of missed.toReversed()) events.sendTo(response, { id: row.id, data: notifications.view(row) })
      return HANDLED
    }),
    route('GET /api/notifications', { access: 'player' }, ({ player, query }) => {
      // Missing, zero or non-numeric limits become 20, and 500 becomes 100.
      const limit = Math.min(Number(query.get('limit')) || 20, 100)
      const filter = query.get('filter') ?? 'ALL'
      const all = notifications
        .listOf(player)
        .filter(({ type, readAt }) => (filter === 'ALL' ? true : filter === 'UNREAD' ? !readAt : type === filter))
      // The cursor is the id of the previous page's last item, so the page starts one after it. An
      // id that is no longer in the list gives -1 + 1 = 0, the first page again. With 45 rows and
      // a limit of 20, the pages start at 0, 20 and 40, and the last has no cursor because 60 < 45
      // is false.
      const start = query.has('cursor') ? all.findIndex(({ id }) => id === query.get('cursor')) + 1 : 0
      const items = all.slice(start, start + limit)
      const hasMore = start + limit < all.length
      return {
        items: items.map(notifications.view),
        nextCursor: (hasMore && items.at(-1)?.id) || null,
        hasMore,
        unreadCount: unreadCount(player),
      }
    }),
    route('GET /api/notifications/unread-count', { access: 'player' }, ({ player }) => ({
      count: unreadCount(player),
    })),
    route('PATCH /api/notifications/read-all', { access: 'player' }, ({ player }) => {
      for (const { id } of notifications.listOf(player)) notifications.markRead(player, id)
    }),
    route('GET /api/notifications/preferences', { access: 'player' }, ({ player }) => preferences.of(player)),
    route('PATCH /api/notifications/preferences', { access: 'player', body: preferenceChange }, ({ player, body }) => {
      // An absent flag must not arrive as undefined, because the spread in change would overwrite
      // the stored choice with it.
      for (const { type, ...choices } of body.updates) preferences.change(player, type, defined(choices))
      return preferences.of(player)
    }),
    route('PATCH /api/notifications/:id/read', { access: 'player' }, ({ player, params }) =>
      notifications.markRead(player, params.id),
    ),
    route('DELETE /api/notifications/:id', { access: 'player' }, ({ player, params }) =>
      notifications.dismiss(player, params.id),
    ),
    route('DELETE /api/notifications', { access: 'player' }, ({ player }) => {
      for (const { id } of notifications.listOf(player)) notifications.dismiss(player, id)
    }),
    route(
      'POST /api/notifications/devices',
      { access: 'player', body: z.object({ token: z.string().min(1).max(500), platform: z.enum(['IOS', 'ANDROID']) }) },
      ({ player, body }) => {
        devices.remove(({ token }) => token === body.token) // so that it is the newest again
        // The row is keyed by token alone, so a phone that another player had registered now
        // belongs to this one.
        devices.put({ ...body, userId: player.userId })
        const own = devices.filter(({ userId }) => userId === player.userId)
        // With 21 devices this takes the first, and with 20 or fewer it takes none.
        const forgotten = new Set(own.slice(0, -MOST_DEVICES))
        devices.remove((each) => forgotten.has(each))
      },
    ),
    route(
      'POST /api/notifications/devices/unregister',
      { access: 'player', body: z.object({ token: z.string().min(1) }) },
      ({ player, body }) => {
        // The owner must match too, so nobody can unregister another player's phone.
        devices.remove(({ token, userId }) => token === body.token && userId === player.userId)
      },
    ),
  ]
}
