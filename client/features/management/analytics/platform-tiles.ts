/*
 * Turns the platform's dashboard into one tile for each entry of `TILES`, with finished texts, a
 * trend and the values for a small line. The caller passes in today's date and the translation
 * function, so the result depends on the arguments alone.
 */
import { asChange, daysBetween, inCount, inDollars, shortDay, withTwoDecimals } from './figures.ts'
import type { OverwolfDashboard } from './overwolf-api.ts'
import { LIME, PINK, TEAL, VIOLET } from './series-colors.ts'

type Word = (key: string, values?: Record<string, unknown>) => string

/**
 * `key` chooses the label and `field` the number, and they differ for `grossArpdau`. The order
 * here is the order of the tiles.
 */
const TILES = [
  { key: 'installs', field: 'installs', write: inCount, color: TEAL, isRiseGood: true },
  { key: 'uninstalls', field: 'uninstalls', write: inCount, color: PINK, isRiseGood: false },
  { key: 'grossRevenue', field: 'grossRevenue', write: inDollars, color: LIME, isRiseGood: true },
  {
    key: 'grossArpdau',
    field: 'grossArpdauCents',
    // The value is already in cents and isn't divided: 3.5 becomes '3.50¢'.
    write: (cents: number) => `${withTwoDecimals(cents)}¢`,
    color: VIOLET,
    isRiseGood: true,
  },
] as const

/**
 * Counts entries from the end of the list, so `days` must be in ascending order.
 */
const LINE_DAYS = 30
const FRESH_DAYS = 3

/** The platform's latest figures, each with its development in the last weeks. */
export const platformTiles = ({ headline, days }: OverwolfDashboard, today: string, word: Word) =>
  TILES.map(({ key, field, write, color, isRiseGood }) => {
    const label = word(`overwolfBox.${key}`)
    const figure = headline?.[field]
    // A missing figure keeps its tile and label, but has no age and no line.
    if (!figure) return { key, label, figure: undefined }
    // The default turns an undefined change into null, so one check below covers both.
    const { value, date, changePercent: change = null } = figure
    const age = daysBetween(date, today)
    const isStale = age > FRESH_DAYS
    return {
      key,
      label,
      figure: {
        value: write(value),
        note: change === null ? word('noWeekEarlier') : word('overwolfBox.vsWeek', { change: `${asChange(change)}%` }),
        direction: change,
        isRiseGood,
      },
      isStale,
      age: isStale
        ? word('overwolfBox.stale', { date: shortDay(date), days: age })
        : word('overwolfBox.forDay', { date: shortDay(date) }),
      line: { label, color, values: days.slice(-LINE_DAYS).map((day) => day[field]) },
    }
  })
