import type { DailyCounts } from '../data/daily-counts.ts'
import type { People } from '../people/people.ts'

/** How many notifications a player gets within a day because of another, unless the player answers. */
const MOST_FROM_ONE = 40
/** How many of them may be about acts that can be repeated, so that there is always room for comments. */
const MOST_ACTS_FROM_ONE = 20
/** Anybody can make many accounts, so there is a limit for all new ones together. */
const MOST_FROM_NEWCOMERS = 100
/** How many players are notified within a day because one player names them. */
const MOST_NAMED_BY_ONE = 200

interface Cause {
  type: string
  actorId?: string
  causedBy?: string
  oncePerDay?: string | undefined
}

const pair = (userId: string, actorId: string) => `notices to ${userId} from ${actorId}`

/** Limits the notifications that players can cause for others, for example by repeated likes. */
export function createToldToday({ people, dailyCounts }: { people: People; dailyCounts: DailyCounts }) {
  /** Whether the player should be notified. If so, this is counted. */
  return function isNews(userId: string, { type, causedBy = '', actorId = causedBy, oncePerDay }: Cause): boolean {
    const isAct = oncePerDay !== undefined
    const isFine = dailyCounts.allows({
      ...(isAct && { [`${type} to ${userId} from ${actorId} about ${oncePerDay}`]: 1 }),
      ...(actorId && { [pair(userId, actorId)]: MOST_FROM_ONE }),
      ...(actorId && isAct && { [`acts ${pair(userId, actorId)}`]: MOST_ACTS_FROM_ONE }),
      ...(people.isNewcomer(actorId) && { [pair(userId, 'newcomers')]: MOST_FROM_NEWCOMERS }),
      ...(type.startsWith('MENTIONED') && { [`names by ${actorId}`]: MOST_NAMED_BY_ONE }),
    })
    if (isFine && actorId) dailyCounts.startAgain(pair(actorId, userId))
    return isFine
  }
}
