import type { ConsoleRole, Player } from './records.ts'

/**
 * Which roles may use which routes: `console` is for everybody who may open the management console, `media` for those
 * who write there and for admins, `admin` for admins alone. The badge on a profile gives no rights.
 */
const STAFF = {
  console: ['admin', 'media', 'readStats'],
  media: ['admin', 'media'],
  admin: ['admin'],
} as const satisfies Record<string, readonly ConsoleRole[]>

export type StaffAccess = keyof typeof STAFF

export const isStaff = (access: StaffAccess, player: Pick<Player, 'consoleRole'> | undefined): boolean =>
  STAFF[access].some((role) => role === player?.consoleRole)
