/*
 * Puts the service's own figures next to the platform's, so that a chart can draw both and a
 * summary can name one pair. `compare` turns the loaded sources into three lists of equal length,
 * in which the same place means the same day or retention interval. `latestPair` then takes such a
 * comparison and picks one place where neither side is null. Sources that haven't loaded give
 * empty lists or nulls, not errors.
 */
import type { ActiveUsersDay, EngagementHeadline, UserGrowth } from '../api/analytics-api.ts'
import { onDays, shortDay } from './figures.ts'
import type { OverwolfDashboard } from './overwolf-api.ts'

export const MEASURES = ['NEW', 'DAU', 'MAU', 'RET'] as const
export type Measure = (typeof MEASURES)[number]

export interface ComparedSources {
  readonly growth: UserGrowth | undefined
  readonly activeUsers: readonly ActiveUsersDay[]
  readonly kestovaHeadline: EngagementHeadline | undefined
  readonly overwolf: OverwolfDashboard | undefined
}

export interface Comparison {
  readonly labels: readonly string[]
  readonly own: readonly (number | null)[]
  readonly platform: readonly (number | null)[]
}

const INTERVALS = ['d7', 'd14', 'd30'] as const

/** The figures from both sources for the same days. */
export function compare(measure: Measure, { growth, activeUsers, kestovaHeadline, overwolf }: ComparedSources) {
  // The own dates decide which days appear. With own figures for Dec 1 to 3 and platform installs
  // of 9 and 6 for Dec 1 and 2, `platform` becomes [9, 6, null]; platform days without an own
  // entry are dropped.
  const overDays = (
    own: readonly { readonly date: string; readonly value: number }[],
    field: 'installs' | 'dau' | 'mau',
  ): Comparison => {
    const dates = own.map(({ date }) => date)
    return {
      labels: dates.map(shortDay),
      own: own.map(({ value }) => value),
      platform: onDays(dates, overwolf?.days, (day) => day[field]),
    }
  }
  // Functions, so that only the chosen measure is calculated.
  const comparisons: Readonly<Record<Measure, () => Comparison>> = {
    NEW: () =>
      overDays(
        (growth?.points ?? []).map(({ date, newUsers: value }) => ({ date, value })),
        'installs',
      ),
    DAU: () =>
      overDays(
        activeUsers.map(({ date, dau: value }) => ({ date, value })),
        'dau',
      ),
    MAU: () =>
      overDays(
        activeUsers.map(({ date, mau: value }) => ({ date, value })),
        'mau',
      ),
    // Has intervals in place of days, so the labels are D7, D14 and D30 and there are always three
    // places.
    RET: () => ({
      labels: INTERVALS.map((interval) => interval.toUpperCase()),
      own: INTERVALS.map((interval) => kestovaHeadline?.[interval]?.percent ?? null),
      platform: INTERVALS.map((interval) => overwolf?.headline?.[interval]?.percent ?? null),
    }),
  }
  return comparisons[measure]()
}

/** The latest day for which both have a figure; for retention, the first interval. */
export function latestPair(measure: Measure, { labels, own, platform }: Comparison) {
  const pairs = labels.map((label, place) => ({ label, own: own[place] ?? null, platform: platform[place] ?? null }))
  // Tests for null and not for falsy values, because 0 is a real figure.
  const isWhole = (pair: (typeof pairs)[number]): pair is { label: string; own: number; platform: number } =>
    pair.own !== null && pair.platform !== null
  // `findLast` gives the latest day only if the days are in ascending order, which nothing here
  // sorts. Undefined if no place has both figures.
  return measure === 'RET' ? pairs.find(isWhole) : pairs.findLast(isWhole)
}
