import { channelsOfKinds, type NotificationChannel } from '../../../shared/notification-channels.ts'
import type { Store } from '../data/store.ts'
import type { Player } from '../people/records.ts'
import type { NotificationPreference } from './records.ts'

export type Preferences = ReturnType<typeof createPreferences>
type Choices = Partial<Omit<NotificationPreference, 'userId' | 'type'>>

/** Which kinds of notifications each player wants, and how. */
export function createPreferences(store: Store) {
  const preferences = store.table<NotificationPreference>(
    'notification-preferences',
    ({ userId, type }) => `${userId} ${type}`,
  )

  /**
   * Whether the player wants this kind of notification in this way. That is the default, if the kind can be sent so at
   * all.
   */
  function isWanted(userId: string, type: string, channel: NotificationChannel) {
    const ways = channelsOfKinds[type] ?? ['inApp']
    return ways.includes(channel) && (preferences.get(`${userId} ${type}`)?.[`${channel}Enabled`] ?? true)
  }

  const rowOf = (userId: string, type: string) => ({
    type,
    inAppEnabled: isWanted(userId, type, 'inApp'),
    emailEnabled: isWanted(userId, type, 'email'),
    pushEnabled: isWanted(userId, type, 'push'),
  })

  return {
    isWanted,
    /** One row for each kind. Cells that are never possible can't be changed. */
    of: ({ userId }: Player) => ({
      rows: Object.entries(channelsOfKinds).map(([type, channels]) => ({
        ...rowOf(userId, type),
        inAppCellForbidden: !channels.includes('inApp'),
        emailCellForbidden: !channels.includes('email'),
        pushCellForbidden: !channels.includes('push'),
      })),
    }),
    change({ userId }: Pick<Player, 'userId'>, type: string, choices: Choices) {
      preferences.put({ userId, ...rowOf(userId, type), ...choices })
    },
    forget(player: Player) {
      preferences.remove(({ userId }) => userId === player.userId)
    },
  }
}
