/*
 * Makes up the daily installs, revenue and active users of the desktop app, together with
 * retention. Every number comes from a draw keyed by its name and the day, so the same day gives
 * the same figures on each call without being stored. The list of days is rebuilt from the first
 * day each time, as the install base carries over from one day to the next. Sums, the dashboard
 * and the newest figures are all derived from that list, which ends yesterday.
 */
import type { OverwolfCohort, OverwolfDay } from '../../../shared/service/management/platform.ts'
import { chance } from '../data/sample-random.ts'
import { dayNumber, dayOf, daysUpTo, writtenDay } from './days.ts'

export type OverwolfStats = ReturnType<typeof createOverwolfStats>

/**
 * The running install base starts here, so moving this day changes the base, and with it the
 * active users and revenue, of later days.
 */
const FIRST_DAY = dayNumber('2025-11-01')
const FIRST_INSTALLS = 90
const [WEEK, MONTH] = [7, 30]
/**
 * The number of days searched for cohorts, before the filter for Mondays or firsts of the month.
 * It leaves 21 or 22 Mondays.
 */
const COHORT_DAYS = 150
const GAPS = 0.04

/**
 * A gap keeps its date and loses all its figures, so the list stays free of missing days.
 */
const nothing = {
  installs: null,
  uninstalls: null,
  grossRevenue: null,
  grossArpdauCents: null,
  installBase: null,
  dau: null,
  mau: null,
}

/**
 * The label keeps the draws for different figures of one day apart; reusing a label would tie two
 * figures together.
 */
const between = (low: number, high: number, what: string, day: number) => low + (high - low) * chance(what, day)
const cents = (dollars: number) => Math.round(dollars * 100) / 100

/** All days since the first one, because installs add up. */
function daysTo(last: number): OverwolfDay[] {
  let base = FIRST_INSTALLS
  // A last day before the first one gives an empty list.
  return daysUpTo(last, Math.max(0, last - FIRST_DAY + 1)).map((day) => {
    const installs = Math.round(between(0.5, 3.5, 'installs', day))
    const uninstalls = Math.round(installs * between(0.2, 0.9, 'uninstalls', day))
    // This must come before the return for a gap: the installs of an unreported day still count in
    // the base of the days after it.
    base += installs - uninstalls
    const date = writtenDay(day)
    if (chance('gap', day) < GAPS) return { date, ...nothing }
    const dau = Math.round(base * between(0.15, 0.21, 'dau', day))
    const grossArpdauCents = cents(between(3.1, 5.4, 'arpdau', day))
    // Monthly users build up from the first of each month: the factor is about 0.12 on day 1, 0.63
    // on day 8 and 0.98 on day 30. With a base of 200, day 8 gives 70. On day 1 it would give only
    // 13, so the daily users set the lower limit.
    const monthSoFar = 1 - Math.exp(-Number(date.slice(8)) / 8)
    return {
      date,
      installs,
      uninstalls,
      grossRevenue: cents((dau * grossArpdauCents) / 100),
      grossArpdauCents,
      installBase: base,
      dau,
      mau: Math.max(dau, Math.round(base * 0.55 * monthSoFar)),
    }
  })
}

/** The latest figure, and that of the same weekday one week earlier. */
export function newestFigure(days: readonly OverwolfDay[], field: Exclude<keyof OverwolfDay, 'date'>) {
  const place = days.findLastIndex((day) => day[field] !== null)
  // Going back seven places is going back seven days only because gaps stay in the list. If that
  // day is a gap, is zero or lies before the start, the change is null.
  const [day, earlier] = [days[place], days[place - WEEK]?.[field]]
  const value = day?.[field] ?? null
  if (!day || value === null) return null
  return { value, date: day.date, changePercent: earlier ? (value / earlier - 1) * 100 : null }
}

/**
 * Day 0, 1 January 1970, was a Thursday, so day 4 is a Monday: 4 + 3 is divisible by 7.
 */
const isMonday = (day: number) => (day + 3) % 7 === 0
const isFirstOfMonth = (day: number) => writtenDay(day).endsWith('-01')

/** Daily, weekly and monthly retention. Only includes players for whom enough days have passed. */
function retentionUpTo(last: number) {
  const cohorts = (interval: number, low: number, high: number, begins: (day: number) => boolean = () => true) =>
    daysUpTo(last - interval, COHORT_DAYS)
      .filter(begins)
      .map((day): OverwolfCohort => ({
        cohortDate: writtenDay(day),
        percent: Math.round(between(low, high, `day ${interval}`, day) * 10) / 10,
      }))
  return { d7: cohorts(7, 17, 26), d14: cohorts(14, 12, 19, isMonday), d30: cohorts(30, 8, 13, isFirstOfMonth) }
}

function retentionFigure(cohorts: readonly OverwolfCohort[], cohortUsers: number) {
  const [first, last] = [cohorts[0], cohorts.at(-1)]
  if (!first || !last) return null
  // A plain average, in which each cohort weighs the same.
  const percent = cohorts.reduce((sum, cohort) => sum + cohort.percent, 0) / cohorts.length
  return { percent, cohortsFrom: first.cohortDate, cohortsTo: last.cohortDate, cohortUsers }
}

/** Sample figures about the desktop app, as an outside platform would report them, one day late. */
export function createOverwolfStats({ now }: { now: () => number }) {
  const lastDay = () => dayOf(now()) - 1
  const allDays = () => daysTo(lastDay())

  return {
    lastDay,
    allDays,
    // The count must be at least 1, since slice(-0) would return all days. Gaps add nothing to the
    // sum.
    revenueOfLast: (count: number) =>
      cents(
        allDays()
          .slice(-count)
          .reduce((sum, { grossRevenue }) => sum + (grossRevenue ?? 0), 0),
      ),

    dashboard(count: number) {
      const days = allDays()
      const retention = retentionUpTo(lastDay())
      // Installs of the last 30 days stand in for the cohort sizes: 40 of them give 10 for a week,
      // 20 for two weeks and 40 for the month.
      const newcomers = days.slice(-MONTH).reduce((sum, { installs }) => sum + (installs ?? 0), 0)
      return {
        configured: true,
        headline: {
          installs: newestFigure(days, 'installs'),
          uninstalls: newestFigure(days, 'uninstalls'),
          grossRevenue: newestFigure(days, 'grossRevenue'),
          grossArpdauCents: newestFigure(days, 'grossArpdauCents'),
          dau: newestFigure(days, 'dau'),
          mau: newestFigure(days, 'mau'),
          d7: retentionFigure(retention.d7.slice(-7), Math.round(newcomers / 4)),
          d14: retentionFigure(retention.d14.slice(-2), Math.round(newcomers / 2)),
          d30: retentionFigure(retention.d30.slice(-1), newcomers),
        },
        days: days.slice(-count),
        retention,
      }
    },
  }
}
