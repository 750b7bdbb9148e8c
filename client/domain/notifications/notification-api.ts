import type { NotificationChannel } from '../../../shared/notification-channels.ts'
import { api, authJsonConfig, path } from '../../core/service/http.ts'
import { logged } from '../../core/service/quiet.ts'
import type { Person } from '../people/person.ts'

export interface AppNotification {
  id: string
  type: string
  title: string
  body: string
  metadata: Readonly<Record<string, unknown>>
  actor: Person | null
  readAt: string | null
  dismissedAt: string | null
  createdAt: string
  groupingKey: string | null
}

export interface NotificationPage {
  items: AppNotification[]
  nextCursor: string | null
  hasMore: boolean
  unreadCount: number
}

type Choices = Readonly<Record<`${NotificationChannel}Enabled`, boolean>>
/** A cell that is forbidden can't be changed. */
type Forbidden = Readonly<Partial<Record<`${NotificationChannel}CellForbidden`, boolean>>>

export type NotificationPreferenceRow = { readonly type: string } & Choices & Forbidden
export type NotificationPreferenceUpdate = { readonly type: string } & Choices

export interface NotificationPreferences {
  readonly rows: readonly NotificationPreferenceRow[]
}

export interface FeedQuery {
  cursor?: string | undefined
  limit?: number | undefined
  filter?: string | undefined
}

export const useNotificationsApi = () => ({
  getFeed: ({ cursor, limit, filter }: FeedQuery = {}) =>
    logged(
      api.get<NotificationPage>('/api/notifications', { ...authJsonConfig(), query: { cursor, limit, filter } }),
      'Failed to fetch notification feed:',
    ),
  async getUnreadCount(): Promise<number> {
    const answer = api.get<{ count?: number }>('/api/notifications/unread-count', authJsonConfig())
    return (await logged(answer, 'Failed to fetch notification unread count:')).count ?? 0
  },
  markRead: (id: string) =>
    logged(
      api.patch<void>(path`/api/notifications/${id}/read`, undefined, authJsonConfig()),
      'Failed to mark notification as read:',
    ),
  markAllRead: () =>
    logged(
      api.patch<void>('/api/notifications/read-all', undefined, authJsonConfig()),
      'Failed to mark all notifications as read:',
    ),
  dismiss: (id: string) =>
    logged(api.delete<void>(path`/api/notifications/${id}`, authJsonConfig()), 'Failed to dismiss notification:'),
  clearAll: () => logged(api.delete<void>('/api/notifications', authJsonConfig()), 'Failed to clear notifications:'),
  getPreferences: () =>
    logged(
      api.get<NotificationPreferences>('/api/notifications/preferences', authJsonConfig()),
      'Failed to fetch notification preferences:',
    ),
  updatePreferences: (updates: readonly NotificationPreferenceUpdate[]) =>
    logged(
      api.patch<NotificationPreferences>('/api/notifications/preferences', { updates }, authJsonConfig()),
      'Failed to update notification preferences:',
    ),
})
