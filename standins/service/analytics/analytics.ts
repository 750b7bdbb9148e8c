/*
 * Calculates figures about accounts, activity, retention, growth and revenue, reading the records
 * anew on each call. Activity and retention follow one path: staff and console users are dropped,
 * the deeds of the remaining players are collected, and both feed a presence object that answers
 * who was online on a day. The revenue and growth figures skip that path and count every account.
 * Days are handled as whole numbers and only written as dates in the results. The headline and the
 * trends end yesterday, while growth and feature usage include today.
 */
import { chance } from '../data/sample-random.ts'
import type { People } from '../people/people.ts'
import { dayOf, daysUpTo, writtenDay } from './days.ts'
import { deedsIn, type DeedSources } from './deeds.ts'
import { featureUses } from './feature-usage.ts'
import type { OverwolfStats } from './overwolf-stats.ts'
import { createPresence, type Presence } from './presence.ts'

interface AnalyticsOptions extends DeedSources {
  people: People
  overwolfStats: OverwolfStats
  now: () => number
}

const [WEEK, MONTH] = [7, 30]
const SUBSCRIPTION_DOLLARS = 5
/** The share of players who pay. It is an assumption, as there are no records of payments yet. */
const SUBSCRIBERS = 0.06
/**
 * How many days of sign-ups are combined for a figure of retention: for the headline, and for each point of the chart.
 */
const [HEADLINE_COHORT, CHART_COHORT] = [60, 14]
/**
 * Number of points in the retention chart, one for each day on which a group of sign-ups ends.
 */
const CHART_COHORTS = 30

/**
 * The map keeps the order in which values first appear, so providers with equal counts stay in
 * that order after sorting.
 */
const howMany = (values: readonly string[]) => {
  const counts = new Map<string, number>()
  for (const value of values) counts.set(value, (counts.get(value) ?? 0) + 1)
  return counts
}

/** The sign-in provider, which is the first part of an account's id, such as "github|…". */
const providerOf = (accountId: string) => /^(.+?)\|/.exec(accountId)?.[1] ?? 'unknown'

function activeUsers(presence: Presence, day: number) {
  const over = (days: number) => {
    // The same span is counted again one week earlier. 120 players now and 100 then give a change
    // of 20 percent; with nobody then, the change is null instead of a division by zero.
    const [value, earlier] = [presence.countOver(day, days), presence.countOver(day - WEEK, days)]
    return { value, weeklyChangePercent: earlier > 0 ? (value / earlier - 1) * 100 : null }
  }
  return { asOf: writtenDay(day), dau: over(1), wau: over(WEEK), mau: over(MONTH) }
}

/** Retention of the newest players who joined at least `interval` days ago. */
function retention(presence: Presence, lastDay: number, interval: number) {
  // The window must end `interval` days before the last day, or its newest players would not have
  // had the chance to return yet. With lastDay 100 and interval 7 it covers days 34 to 93, which
  // are 60 days with both ends included.
  const to = lastDay - interval
  const from = to - HEADLINE_COHORT + 1
  const figure = presence.retention(from, to, interval)
  // Both ends move by a week, so the two windows share 53 of their 60 days and the change is a
  // gradual one, in percentage points.
  const earlier = presence.retention(from - WEEK, to - WEEK, interval)
  if (!figure) return null
  return {
    percent: figure.percent,
    weeklyChangePoints: earlier ? figure.percent - earlier.percent : null,
    cohortsFrom: writtenDay(from),
    cohortsTo: writtenDay(to),
    cohortUsers: figure.users,
  }
}

/** Statistics about Kestova, calculated from its records at each request. */
export function createAnalytics({ people, overwolfStats, now, ...sources }: AnalyticsOptions) {
  const today = () => dayOf(now())

  /** All players except staff, and what they have done. */
  function community() {
    const players = people.forFigures().filter(({ staff, consoleRole }) => !staff && !consoleRole)
    const ids = new Set(players.map(({ userId }) => userId))
    // Presence looks only at its members, but feature usage counts these deeds directly, so
    // without this filter the actions of staff would appear there.
    const deeds = deedsIn(sources).filter(({ userId }) => ids.has(userId))
    const members = players.map(({ userId, createdAt }) => ({ userId, joined: dayOf(createdAt) }))
    // The presence object remembers each day that it has worked out. It is made anew for each
    // call, so new records show up in the next request.
    return { deeds, presence: createPresence(members, deeds) }
  }

  return {
    engagement() {
      const players = people.forFigures()
      // The draw depends only on the user id, so the same accounts count as paying on each
      // request.
      const totalPayingUsers = players.filter(({ userId }) => chance('subscribes', userId) < SUBSCRIBERS).length
      const subscriptionRevenue = totalPayingUsers * SUBSCRIPTION_DOLLARS
      const adRevenue = overwolfStats.revenueOfLast(MONTH)
      return {
        totalRegisteredUsers: players.length,
        totalPayingUsers,
        monthlyRecurringRevenue: subscriptionRevenue + adRevenue,
        subscriptionRevenue,
        adRevenue,
      }
    },

    headline() {
      const { presence } = community()
      // Today is still running and would look too low, so yesterday is the last day counted.
      const lastDay = today() - 1
      return {
        configured: true,
        activeUsers: activeUsers(presence, lastDay),
        d1: retention(presence, lastDay, 1),
        d7: retention(presence, lastDay, 7),
        d14: retention(presence, lastDay, 14),
        d30: retention(presence, lastDay, 30),
      }
    },

    trends(activeUsersDays: number, retentionInterval: number) {
      const { presence } = community()
      const lastDay = today() - 1
      return {
        configured: true,
        activeUsers: daysUpTo(lastDay, activeUsersDays).map((day) => ({
          date: writtenDay(day),
          dau: presence.countOver(day, 1),
          wau: presence.countOver(day, WEEK),
          mau: presence.countOver(day, MONTH),
        })),
        // Few players join on one day, so each point also includes those of the days before.
        retention: daysUpTo(lastDay - retentionInterval, CHART_COHORTS).flatMap((day) => {
          // Each point covers the 14 days that end on `day`. A point for which nobody joined is
          // left out, so the chart can have fewer than 30 points.
          const figure = presence.retention(day - CHART_COHORT + 1, day, retentionInterval)
          return figure ? [{ cohortDate: writtenDay(day), retentionPercent: figure.percent }] : []
        }),
      }
    },

    growth(days: number) {
      const joined = people.forFigures().map(({ accountId, createdAt }) => ({ accountId, day: dayOf(createdAt) }))
      const window = daysUpTo(today(), days)
      // The providers describe only those who joined within the window, whereas totalUsers also
      // counts everybody who joined before it.
      const newcomers = joined.filter(({ day }) => window.includes(day))
      return {
        points: window.map((date) => ({
          date: writtenDay(date),
          totalUsers: joined.filter(({ day }) => day <= date).length,
          newUsers: joined.filter(({ day }) => day === date).length,
        })),
        providers: [...howMany(newcomers.map(({ accountId }) => providerOf(accountId)))]
          .map(([provider, signups]) => ({ provider, signups }))
          .toSorted((a, b) => b.signups - a.signups),
      }
    },

    featureUsage(days: number) {
      const { deeds, presence } = community()
      const window = daysUpTo(today(), days)
      // Feature and day form one key, as in "POSTS 20500". The lookup below must build it in the
      // same way, or the counts would all come out as 0.
      const counts = howMany(deeds.map(({ feature, day }) => `${feature} ${day}`))
      return {
        configured: true,
        dates: window.map(writtenDay),
        features: featureUses(
          window.map((day) => ({
            day,
            playerCount: presence.on(day).size,
            countOf: (feature) => counts.get(`${feature} ${day}`) ?? 0,
          })),
        ),
      }
    },
  }
}
