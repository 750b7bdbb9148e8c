import { computed } from 'vue'
import { useI18n } from 'vue-i18n'
import { useNotificationStore } from './notification-store.ts'

const MOST_SHOWN = 99

/** What a bell tells of unread notifications: on its badge, and to screen readers. */
export function useUnreadNotifications() {
  const { t } = useI18n()
  const store = useNotificationStore()

  const badge = computed(() => {
    const count = store.unreadCount
    return count > MOST_SHOWN ? `${MOST_SHOWN}+` : count > 0 ? String(count) : ''
  })
  const label = computed(() =>
    store.unreadCount > 0
      ? t('notifications.bell.ariaLabel', { count: store.unreadCount })
      : t('notifications.bell.ariaLabelEmpty'),
  )

  return { badge, label }
}
