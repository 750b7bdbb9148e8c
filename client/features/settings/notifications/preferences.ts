/*
 * Decides which notification cells a player can choose from, and reads and changes them, a cell
 * being one type in one channel. Two sources are combined: the shared table says which channels a
 * type reaches, and the stored rows say what is enabled or forbidden. `withCell` and `defaultsOf`
 * only return updates and store nothing.
 */
import { channelsOfKinds, reaches, type NotificationChannel } from '../../../../shared/notification-channels.ts'
import type {
  NotificationPreferences,
  NotificationPreferenceUpdate,
} from '../../../domain/notifications/notification-api.ts'

/**
 * The channel names are also parts of field names: `inApp` leads to `inAppEnabled` and
 * `inAppCellForbidden`.
 */
export const CHANNELS = [
  { channel: 'inApp', icon: 'tabler-bell' },
  { channel: 'email', icon: 'tabler-mail' },
  { channel: 'push', icon: 'tabler-device-mobile' },
] as const satisfies readonly { readonly channel: NotificationChannel; readonly icon: string }[]

const PATHLUME = new Set(['MARKETING_PATHLUME', 'SWIPE_POOL_READY', 'COOP_GAME_MATCHED', 'COOP_SESSION_STARTED'])
const FOR_ADMINS = new Set(['MANAGEMENT_BATCH', 'MANAGEMENT_MILESTONE'])

interface Viewer {
  readonly hasPathlume: boolean
  readonly hasActivities: boolean
  readonly isAdmin: boolean
}

/** The kinds of notifications that this player can get. */
export const typesFor = ({ hasPathlume, hasActivities, isAdmin }: Viewer) =>
  Object.keys(channelsOfKinds).filter(
    (type) =>
      CHANNELS.some(({ channel }) => reaches(type, channel)) &&
      (hasPathlume || !PATHLUME.has(type)) &&
      (hasActivities || !type.startsWith('ACTIVITY_')) &&
      (isAdmin || !FOR_ADMINS.has(type)),
  )

type Stored = NotificationPreferences | null
/**
 * Undefined if nothing is stored or if the type has no row. `isForbidden`, `isEnabled` and
 * `withCell` treat both alike.
 */
const rowOf = (stored: Stored, type: string) => stored?.rows.find((row) => row.type === type)

export const isForbidden = (stored: Stored, type: string, channel: NotificationChannel): boolean =>
  !reaches(type, channel) || rowOf(stored, type)?.[`${channel}CellForbidden`] === true

/**
 * A missing row counts as off here, whereas `withCell` fills it in as on.
 */
export const isEnabled = (stored: Stored, type: string, channel: NotificationChannel): boolean =>
  rowOf(stored, type)?.[`${channel}Enabled`] === true

/** Changes one way to get a notification. If nothing is stored, the other ways are on. */
export function withCell(
  stored: Stored,
  type: string,
  channel: NotificationChannel,
  on: boolean,
): NotificationPreferenceUpdate {
  const row = rowOf(stored, type)
  // An update carries all three channels. The computed key has to come last, or the old value of
  // the changed channel would win.
  return {
    type,
    inAppEnabled: row?.inAppEnabled ?? true,
    emailEnabled: row?.emailEnabled ?? true,
    pushEnabled: row?.pushEnabled ?? true,
    [`${channel}Enabled`]: on,
  }
}

/**
 * A channel that the type doesn't reach is off: `CLIP_TRIM_FAILED` gives on, off, off.
 */
export const defaultsOf = (types: readonly string[]): NotificationPreferenceUpdate[] =>
  types.map((type) => ({
    type,
    inAppEnabled: reaches(type, 'inApp'),
    emailEnabled: reaches(type, 'email'),
    pushEnabled: reaches(type, 'push'),
  }))

/**
 * Forbidden cells are skipped, whatever their stored value. With `null` the result is false, even
 * for an empty list of types.
 */
export const areDefaults = (stored: Stored, types: readonly string[]): boolean =>
  stored !== null &&
  types.every((type) =>
    CHANNELS.every(({ channel }) => isForbidden(stored, type, channel) || isEnabled(stored, type, channel)),
  )
