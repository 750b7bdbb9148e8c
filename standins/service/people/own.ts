import { forbidden } from '../http/refusal.ts'
import type { Player } from './records.ts'

/** Throws unless the profile is the player's own. */
export function refuseForeign(player: Player, userId: string) {
  if (player.userId !== userId) throw forbidden('This is another player’s profile')
}
