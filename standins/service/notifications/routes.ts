import { z } from 'zod'
import { HANDLED, route, type Route } from '../http/router.ts'
import type { Player } from '../people/records.ts'
import type { Service } from '../topics.ts'
import type { Device, NotificationPreference } from './records.ts'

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

export function notificationRoutes({ store, notifications, events }: Service): Route[] {
  const preferences = store.table<NotificationPreference>(
    'notification-preferences',
    ({ userId, type }) => `${userId} ${type}`,
  )
  const devices = store.table<Device>('devices', ({ token }) => token)

  const unreadCount = (player: Player) => notifications.listOf(player).filter(({ readAt }) => !readAt).length

  const preferencesOf = (userId: string) => ({
    rows: PREFERENCE_TYPES.map((type): Omit<NotificationPreference, 'userId'> => {
      const {
        inAppEnabled = true,
        emailEnabled = false,
        pushEnabled = true,
      } = preferences.get(`${userId} ${type}`) ?? {}
      return { type, inAppEnabled, emailEnabled, pushEnabled }
    }),
  })

  return [
    route('GET /api/notifications/events', { access: 'player' }, ({ player, request, response }) => {
      events.open(player.userId, response)
      // What came while the client was away, oldest first.
      const lastSeen = notifications.timeOf(String(request.headers['last-event-id'] ?? ''))
      const missed = lastSeen ? notifications.listOf(player).filter(({ createdAt }) => createdAt > lastSeen) : []
      for (const row of missed.toReversed()) events.sendTo(response, { id: row.id, data: notifications.view(row) })
      return HANDLED
    }),
    route('GET /api/notifications', { access: 'player' }, ({ player, query }) => {
      const limit = Math.min(Number(query.get('limit')) || 20, 100)
      const filter = query.get('filter') ?? 'ALL'
      const all = notifications
        .listOf(player)
        .filter(({ type, readAt }) => (filter === 'ALL' ? true : filter === 'UNREAD' ? !readAt : type === filter))
      const start = query.has('cursor') ? all.findIndex(({ id }) => id === query.get('cursor')) + 1 : 0
      const items = all.slice(start, start + limit)
      const hasMore = start + limit < all.length
      return {
        items: items.map(notifications.view),
        nextCursor: hasMore ? items.at(-1)?.id : null,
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
    route('GET /api/notifications/preferences', { access: 'player' }, ({ player }) => preferencesOf(player.userId)),
    route('PATCH /api/notifications/preferences', { access: 'player', body: preferenceChange }, ({ player, body }) => {
      const current = new Map(preferencesOf(player.userId).rows.map((row) => [row.type, row]))
      for (const { type, ...change } of body.updates) {
        const row = current.get(type)
        if (!row) continue
        preferences.put({
          userId: player.userId,
          type,
          inAppEnabled: change.inAppEnabled ?? row.inAppEnabled,
          emailEnabled: change.emailEnabled ?? row.emailEnabled,
          pushEnabled: change.pushEnabled ?? row.pushEnabled,
        })
      }
      return preferencesOf(player.userId)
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
      ({ player, body }) => void devices.put({ ...body, userId: player.userId }),
    ),
    route(
      'POST /api/notifications/devices/unregister',
      { access: 'player', body: z.object({ token: z.string().min(1) }) },
      ({ player, body }) => {
        devices.remove(({ token, userId }) => token === body.token && userId === player.userId)
      },
    ),
  ]
}
