import { chance } from '../data/sample-random.ts'

interface Member {
  readonly userId: string
  /** The day on which the player joined. */
  readonly joined: number
}

const WEEKEND = new Set([0, 5, 6])
/** Day 0 was a Thursday. */
const isWeekend = (day: number) => WEEKEND.has((day + 4) % 7)

/**
 * How likely a player was online on a day. Half of them leave for good after a week; of the others, some play every
 * evening and some hardly ever.
 */
function likelihood(userId: string, age: number, day: number) {
  const hasLeft = chance('stays', userId) > (1 + age) ** -0.33
  return hasLeft ? 0 : (0.2 + 0.6 * chance('keen', userId)) * (isWeekend(day) ? 1.2 : 0.9)
}

/**
 * Who was online on which day. As that isn't recorded, it is made up, always with the same result. But players were
 * certainly online when they joined, and when they have posted or done something else that was recorded.
 */
export function createPresence(members: readonly Member[], left: readonly { userId: string; day: number }[]) {
  const traces = new Set(left.map(({ userId, day }) => `${userId} ${day}`))
  const known = new Map<number, ReadonlySet<string>>()

  function wasHere({ userId, joined }: Member, day: number) {
    if (day <= joined) return day === joined
    return traces.has(`${userId} ${day}`) || chance('here', userId, day) < likelihood(userId, day - joined, day)
  }

  function on(day: number): ReadonlySet<string> {
    const before = known.get(day)
    if (before) return before
    const here = new Set(members.filter((member) => wasHere(member, day)).map(({ userId }) => userId))
    known.set(day, here)
    return here
  }

  return {
    on,
    /** How many different players were online in this number of days, up to `last`. */
    countOver: (last: number, days: number) =>
      new Set(Array.from({ length: days }, (_, back) => [...on(last - back)]).flat()).size,
    /**
     * The share of the players who joined in these days and were online again `interval` days later; undefined if
     * nobody joined.
     */
    retention(from: number, to: number, interval: number) {
      const cohort = members.filter(({ joined }) => joined >= from && joined <= to)
      if (cohort.length === 0) return undefined
      const back = cohort.filter(({ userId, joined }) => on(joined + interval).has(userId))
      return { percent: (back.length / cohort.length) * 100, users: cohort.length }
    },
  }
}
export type Presence = ReturnType<typeof createPresence>
