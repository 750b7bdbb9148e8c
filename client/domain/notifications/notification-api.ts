/*
 * Gives the notification store one function for each request it makes about notifications and
 * preferences. Each passes through `ask` and then `logged`, which gets the words for the log.
 */
import type { FeedQuery, NotificationPreferenceUpdate } from '../../../shared/service/notifications.ts'
import { ask } from '../../core/service/ask.ts'
import { logged } from '../../core/service/quiet.ts'

export type {
  AppNotification,
  NotificationPage,
  NotificationPreferenceRow,
  NotificationPreferences,
  NotificationPreferenceUpdate,
} from '../../../shared/service/notifications.ts'

/**
 * Names the fields that the store uses unchecked: it compares ids and looks up metadata by key.
 */
const PAGE = { items: [{ id: '', metadata: {} }] } as const
/**
 * The type of a row is what the store searches by; a missing channel flag counts as enabled there.
 */
const PREFERENCES = { rows: [{ type: '' }] } as const

/** Every call fails with what the service said, after a line in the log. */
export const useNotificationsApi = () => ({
  getFeed: (query: FeedQuery = {}) =>
    logged(ask('GET /api/notifications', { query }, { needs: PAGE }), 'Failed to fetch notification feed:'),
  async getUnreadCount(): Promise<number> {
    // Needs nothing of the answer, since a missing count becomes 0 below.
    const answer = ask('GET /api/notifications/unread-count', {}, { needs: {} })
    return (await logged(answer, 'Failed to fetch notification unread count:')).count ?? 0
  },
  markRead: (id: string) =>
    logged(ask('PATCH /api/notifications/:id/read', { id }), 'Failed to mark notification as read:'),
  // Uses no `this`, so the store can hand it on as a bare function, as it does with clearAll.
  markAllRead: () => logged(ask('PATCH /api/notifications/read-all', {}), 'Failed to mark all notifications as read:'),
  dismiss: (id: string) => logged(ask('DELETE /api/notifications/:id', { id }), 'Failed to dismiss notification:'),
  clearAll: () => logged(ask('DELETE /api/notifications', {}), 'Failed to clear notifications:'),
  getPreferences: () =>
    logged(
      ask('GET /api/notifications/preferences', {}, { needs: PREFERENCES }),
      'Failed to fetch notification preferences:',
    ),
  updatePreferences: (updates: readonly NotificationPreferenceUpdate[]) =>
    logged(
      ask('PATCH /api/notifications/preferences', { body: { updates } }, { needs: PREFERENCES }),
      'Failed to update notification preferences:',
    ),
})
