import type { Store } from '../data/store.ts'
import { Refusal } from '../http/refusal.ts'
import type { Player } from '../people/records.ts'

/** A suspension or a ban. The player can't post, comment or report meanwhile. */
interface Sanction {
  userId: string
  /** When the suspension ends; null for a ban, which staff must lift. */
  until: string | null
}

const DAY_MS = 86_400_000

export function createSanctions({ store, now }: { store: Store; now: () => number }) {
  const sanctions = store.table<Sanction>('sanctions', ({ userId }) => userId)

  function lift({ userId }: Pick<Player, 'userId'>) {
    sanctions.remove((each) => each.userId === userId)
  }

  /** The player's current suspension or ban. */
  function sanctionOf({ userId }: Player) {
    const sanction = sanctions.get(userId)
    if (!sanction?.until || Date.parse(sanction.until) > now()) return sanction
    lift(sanction)
    return undefined
  }

  return {
    suspend({ userId }: Player, days: number) {
      const isBanned = sanctions.get(userId)?.until === null
      if (!isBanned) sanctions.put({ userId, until: new Date(now() + days * DAY_MS).toISOString() })
    },
    ban: ({ userId }: Player) => sanctions.put({ userId, until: null }),
    lift,
    isSilenced: (player: Player) => sanctionOf(player) !== undefined,
    /** Throws if the player is suspended or banned, and tells them until when. */
    refuseSilenced(player: Player) {
      const sanction = sanctionOf(player)
      if (!sanction) return
      const { until } = sanction
      const message = until ? `You are suspended until ${until}` : 'You are banned'
      throw new Refusal(403, until ? 'SUSPENDED' : 'BANNED', message, {}, { until })
    },
  }
}
