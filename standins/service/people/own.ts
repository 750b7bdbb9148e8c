import { forbidden } from '../http/refusal.ts'
import type { Player } from './records.ts'

/** Players change their own profile only. */
export function refuseForeign(player: Player, userId: string) {
  if (player.userId !== userId) throw forbidden('This is another player’s profile')
}
