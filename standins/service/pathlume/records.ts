export interface Swipe {
  userId: string
  /** The friend with whom the player chose; nothing for the player's own deck. */
  partnerId?: string
  gameId: string
  action: 'LIKE' | 'DISLIKE'
  at: string
}

/** What a player has swiped since the last noon, in the own deck or with friends. */
export interface SwipeDay {
  userId: string
  deck: 'own' | 'coop'
  used: number
  resetsAt: string
}

/** The games that were looked out for a player. */
export interface Pool {
  userId: string
  readyAt: string
  /** Why there are none. */
  lacks?: 'PENDING_SIGNALS' | 'NO_INVENTORY'
}
