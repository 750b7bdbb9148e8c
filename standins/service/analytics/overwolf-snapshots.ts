/*
 * Presents the daily figures of the desktop app as a set of published tables, with an overview of
 * their newest figures. Nothing is stored: a table for a date is built on request from the days up
 * to that date, and a repeatable draw decides which dates of a table were missed. The overview and
 * the lookup share the same list of dates, so a date shown in the first can be opened through the
 * second.
 */
import type { OverwolfDay, OverwolfSnapshot } from '../../../shared/service/management/platform.ts'
import { chance } from '../data/sample-random.ts'
import { notFound } from '../http/refusal.ts'
import { dayNumber, daysUpTo, writtenDay } from './days.ts'
import { newestFigure, type OverwolfStats } from './overwolf-stats.ts'

type Row = OverwolfSnapshot['rows'][number]

/**
 * The key is what a caller passes to `find`, and it also enters the draw for missed days, so
 * renaming a key changes which of its dates exist.
 */
interface Statistic {
  key: string
  title: string
  group: 'PERFORMANCE' | 'REVENUE'
  notes?: string
  /**
   * Makes the table that the platform published on a day from the days before. Without it, the table is still missing.
   */
  rows?: (days: readonly OverwolfDay[]) => readonly Row[]
}

const APP_ID = 'kestova'
/**
 * A table reaches back over at most 30 days, and tables can be had for the last 21 days.
 */
const [ROWS, KEPT] = [30, 21]
const NET_SHARE = 0.7
/**
 * Share of the days on which a table was not published, drawn separately for each table.
 */
const MISSED = 0.06
/** How many ads a player sees on a day. */
const ADS_A_DAY = 22
/**
 * The order matters: the place in this list enters the divisor below, so earlier countries tend to
 * get higher numbers.
 */
const COUNTRIES = 'US DE JP FR BR GB CA ES PL SE NL IT MX AU KR'.split(' ')
const AD_PLACES = ['Library column', 'After a match', 'Editor export']

/**
 * On a gap day all figures are null together, so testing one of them is enough.
 */
const reported = (days: readonly OverwolfDay[]) => days.filter(({ dau }) => dau !== null)
/**
 * Builds the `rows` function of a table with one row per reported day; `fields` supplies the
 * columns after the app id and the date.
 */
const rowsOf = (fields: (day: OverwolfDay) => Row) => (days: readonly OverwolfDay[]) =>
  reported(days).map((day) => ({ app_id: APP_ID, date: day.date, ...fields(day) }))

/**
 * An entry without `rows`, such as the crashes, is still listed in the overview, with null as its
 * date, and `find` refuses it.
 */
const statistics: readonly Statistic[] = [
  {
    key: 'installs',
    title: 'Installs and uninstalls',
    group: 'PERFORMANCE',
    rows: rowsOf(({ installs, uninstalls, installBase }) => ({ installs, uninstalls, install_base: installBase })),
  },
  { key: 'active-users', title: 'Active users', group: 'PERFORMANCE', rows: rowsOf(({ dau, mau }) => ({ dau, mau })) },
  {
    key: 'installs/countries',
    title: 'Daily active users by country',
    group: 'PERFORMANCE',
    notes: 'Countries with few players are left out',
    rows: (days) =>
      reported(days).flatMap(({ date, dau }) =>
        COUNTRIES.map((country, place) => ({
          app_id: APP_ID,
          date,
          country,
          dau: Math.round(((dau ?? 0) / (place + 3)) * (0.8 + 0.4 * chance(country, date))),
        })),
      ),
  },
  { key: 'crashes', title: 'Crashes by version', group: 'PERFORMANCE' },
  {
    key: 'revenue',
    title: 'Ad revenue',
    group: 'REVENUE',
    rows: rowsOf(({ grossRevenue, grossArpdauCents }) => ({
      gross_revenue: grossRevenue,
      net_revenue: Math.round((grossRevenue ?? 0) * NET_SHARE * 100) / 100,
      gross_arpdau_cents: grossArpdauCents,
    })),
  },
  {
    key: 'revenue/places',
    title: 'Ad revenue by place',
    group: 'REVENUE',
    rows: (days) =>
      reported(days).flatMap(({ date, grossRevenue }) =>
        AD_PLACES.map((place, index) => ({
          app_id: APP_ID,
          date,
          place,
          gross_revenue: Math.round(((grossRevenue ?? 0) / (index + 1.83)) * 100) / 100,
        })),
      ),
  },
]

/**
 * Passes undefined through; "2026-01-05" becomes "2026-01-05T00:00:00.000Z".
 */
const midnight = (date: string | undefined) => date && `${date}T00:00:00.000Z`

/** The platform's tables as they were published on each day. Some days are missing. */
export function createOverwolfSnapshots({ allDays, lastDay, revenueOfLast }: OverwolfStats) {
  /** Newest first. */
  const datesOf = ({ key, rows }: Statistic) =>
    rows
      ? daysUpTo(lastDay(), KEPT)
          .filter((day) => chance('missed', key, day) >= MISSED)
          .map(writtenDay)
          .toReversed()
      : []

  return {
    // Revenue figures are gross in the source and are reduced to the net share here. The price of
    // a thousand ads follows from cents per player: 4.4 cents gross are 3.08 net, and times 1000
    // ads, divided by 100 cents and by 22 ads a day, that makes 1.40 dollars.
    overview() {
      const days = allDays()
      // Each field is searched separately for its newest reported day, and a field without any
      // gives null.
      const [revenue, dau, arpdau] = [
        newestFigure(days, 'grossRevenue'),
        newestFigure(days, 'dau'),
        newestFigure(days, 'grossArpdauCents'),
      ]
      const installs = newestFigure(days, 'installBase')
      return {
        configured: true,
        headline: {
          netRevenueYesterday: revenue && revenue.value * NET_SHARE,
          netRevenueYesterdayDate: revenue?.date,
          netRevenueChangePct: revenue?.changePercent,
          netRevenueLast30Days: revenueOfLast(30) * NET_SHARE,
          dailyActiveUsers: dau?.value,
          dailyActiveUsersDate: midnight(dau?.date),
          monthlyActiveUsers: newestFigure(days, 'mau')?.value,
          installs: installs?.value,
          installsDate: midnight(installs?.date),
          arpdauYesterdayCents: arpdau && arpdau.value * NET_SHARE,
          arpdauYesterdayDate: arpdau?.date,
          netCpmYesterday: arpdau && (arpdau.value * NET_SHARE * 10) / ADS_A_DAY,
          netCpmYesterdayDate: revenue?.date,
        },
        endpoints: statistics.map((statistic) => ({
          key: statistic.key,
          title: statistic.title,
          group: statistic.group,
          snapshotDate: datesOf(statistic)[0] ?? null,
        })),
      }
    },

    /** The table of this day or, without a day, the latest one. */
    find(key: string, date: string | null) {
      const statistic = statistics.find((each) => each.key === key)
      const availableDates = statistic ? datesOf(statistic) : []
      // A given date takes precedence; otherwise the first date is the latest, because the list
      // runs from newest to oldest.
      const snapshotDate = date ?? availableDates[0]
      // An unknown key, a table without rows, a missed day and a malformed date all end here. Only
      // exact strings from the list get past this line, so the date below can be parsed.
      if (!statistic?.rows || !snapshotDate || !availableDates.includes(snapshotDate)) throw notFound('snapshot')
      const before = allDays().filter((day) => dayNumber(day.date) <= dayNumber(snapshotDate))
      // The 30 days are cut before gaps are removed, so a table may have fewer rows than days. The
      // table by country has 15 rows for each reported day.
      const rows = statistic.rows(before.slice(-ROWS))
      return { snapshotDate, availableDates, rowCount: rows.length, notes: statistic.notes ?? '', rows }
    },
  }
}
