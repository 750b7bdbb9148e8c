import { channelsOfKinds, type NotificationChannel } from '../../../shared/notification-channels.ts'
import type { Store } from '../data/store.ts'
import type { Player } from '../people/records.ts'
import type { NotificationPreference } from './records.ts'

export type Preferences = ReturnType<typeof createPreferences>
type Choices = Partial<Omit<NotificationPreference, 'userId' | 'type'>>

/** Which kinds of news each player wants, by which way. */
export function createPreferences(store: Store) {
  const preferences = store.table<NotificationPreference>(
    'notification-preferences',
    ({ userId, type }) => `${userId} ${type}`,
  )

  /** Whether it goes out this way: on until the player switches it off, where the kind can go this way at all. */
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
    /** A row for every kind; a forbidden cell can't be changed. */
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
