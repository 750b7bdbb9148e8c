export interface Swipe {
  userId: string
  /** The friend with whom the player chose; undefined for the player's own deck. */
  partnerId?: string
  gameId: string
  action: 'LIKE' | 'DISLIKE'
  at: string
}

/** How many games a player has swiped since the last noon, in the own deck or with friends. */
export interface SwipeDay {
  userId: string
  deck: 'own' | 'coop'
  used: number
  resetsAt: string
}

/** The games that were chosen for a player. */
export interface Pool {
  userId: string
  readyAt: string
  /** The reason if there are none. */
  lacks?: 'PENDING_SIGNALS' | 'NO_INVENTORY'
}
