/*
 * Counts swipes per player and deck in a stored row that holds until the next noon in New York.
 * The limit is worked out anew on each read, so a new achievement raises it at once.
 */
import type { Store } from '../data/store.ts'
import type { Player } from '../people/records.ts'
import type { SwipeDay } from './records.ts'

type Swiper = Pick<Player, 'userId'>

const DAILY_SWIPES = 20
const SWIPES_PER_ACHIEVEMENT = 3
const HOUR_MS = 3_600_000

const newYorkHour = new Intl.DateTimeFormat('en-US', {
  hour: 'numeric',
  hourCycle: 'h23',
  timeZone: 'America/New_York',
})

/** The decks are renewed at noon in New York. */
function nextNoon(now: number): string {
  // Starts at the first full hour after now, so at noon sharp the result is noon of the next day.
  let hour = (Math.floor(now / HOUR_MS) + 1) * HOUR_MS
  // Asking the formatter hour by hour leaves daylight saving time to the time zone data.
  while (newYorkHour.format(hour) !== '12') hour += HOUR_MS
  return new Date(hour).toISOString()
}

interface SwipeDaysOptions {
  store: Store
  achievementsOf: (player: Swiper) => number
  now: () => number
}

/** How many games a player can still swipe today. */
export function createSwipeDays({ store, achievementsOf, now }: SwipeDaysOptions) {
  const days = store.table<SwipeDay>('swipe-days', ({ userId, deck }) => `${userId} ${deck}`)
  const limitOf = (player: Swiper) => DAILY_SWIPES + SWIPES_PER_ACHIEVEMENT * achievementsOf(player)

  function today({ userId }: Swiper, deck: SwipeDay['deck']): SwipeDay {
    const day = days.get(`${userId} ${deck}`)
    // An expired row stays stored until count or set writes a new one over it.
    return day && Date.parse(day.resetsAt) > now() ? day : { userId, deck, used: 0, resetsAt: nextNoon(now()) }
  }

  return {
    quota(player: Swiper, deck: SwipeDay['deck']) {
      const { used, resetsAt } = today(player, deck)
      // Count doesn't check the limit, so 21 used of 20 must still give 0.
      return { used, remaining: Math.max(0, limitOf(player) - used), resetsAt }
    },
    count(player: Swiper, deck: SwipeDay['deck']) {
      const day = today(player, deck)
      days.put({ ...day, used: day.used + 1 })
    },
    /** For tests: sets the number, as they can't wait for noon. */
    set(player: Swiper, deck: SwipeDay['deck'], remaining: number, resetsAt = today(player, deck).resetsAt) {
      // With a limit of 20, 5 remaining is stored as 15 used.
      days.put({ userId: player.userId, deck, used: limitOf(player) - remaining, resetsAt })
    },
    forget({ userId }: Swiper) {
      days.remove((day) => day.userId === userId)
    },
  }
}
