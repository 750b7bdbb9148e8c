/*
 * Checks the calculations behind the comparison with the platform, without a page or a service.
 * The helpers fill in nulls for all fields that a test doesn't mention, so that each test shows
 * only the figures that matter to it.
 */
import { expect, test } from 'vitest'
import { compare, latestPair } from './comparison.ts'
import type { OverwolfDashboard, OverwolfDay } from './overwolf-api.ts'
import { platformRetention } from './platform-cohorts.ts'
import { platformTiles } from './platform-tiles.ts'

const day = (date: string, fields: Partial<OverwolfDay>): OverwolfDay => ({
  date,
  installs: null,
  uninstalls: null,
  grossRevenue: null,
  grossArpdauCents: null,
  installBase: null,
  dau: null,
  mau: null,
  ...fields,
})
/**
 * The headline's fields other than installs and uninstalls, which the tile test adds itself.
 */
const nothing = { grossRevenue: null, grossArpdauCents: null, dau: null, mau: null, d7: null, d14: null, d30: null }
const dashboard = (fields: Partial<OverwolfDashboard>): OverwolfDashboard => ({
  configured: true,
  headline: null,
  days: [],
  retention: { d7: [], d14: [], d30: [] },
  ...fields,
})

const figure = (date: string) => ({ value: 4, date, changePercent: -12.5 })
/**
 * Stands in for the translation: it joins the key and the values in their order, so { date: 'Dec
 * 27', days: 4 } after 'overwolfBox.stale' gives 'overwolfBox.stale Dec 27 4'.
 */
const word = (key: string, values = {}) => [key, ...Object.values(values)].join(' ')

test('figures are compared for the latest day that both sources know', () => {
  const points = [1, 2, 3].map((date) => ({ date: `2026-12-0${date}`, totalUsers: 100, newUsers: date }))
  const comparison = compare('NEW', {
    growth: { points, providers: [] },
    activeUsers: [],
    kestovaHeadline: undefined,
    overwolf: dashboard({ days: [day('2026-12-01', { installs: 9 }), day('2026-12-02', { installs: 6 })] }),
  })
  // Dec 3 has an own figure but none from the platform, so Dec 2 is the latest day with both.
  expect(latestPair('NEW', comparison)).toEqual({ label: 'Dec 2', own: 2, platform: 6 })
})

// The groups begin on their first day and end before the next group's. The 7-day group of Feb 4
// covers that day alone, the 14-day group of Feb 1 lasts until Feb 7, and the 30-day group of Feb
// 1 until the end of February. An interval of 90 isn't reported and gives undefined, not a list of
// nulls.
test.each([
  [7, [null, null, 7, null]],
  [14, [null, 14, 14, null]],
  [30, [null, 30, 30, null]],
  [90, undefined],
])('for each day, the platform’s retention after %i days comes from its group', (interval, expected) => {
  const retention = {
    d7: [{ cohortDate: '2026-02-04', percent: 7 }],
    d14: [{ cohortDate: '2026-02-01', percent: 14 }],
    d30: [{ cohortDate: '2026-02-01', percent: 30 }],
  }
  // The first and last day lie just outside the monthly group.
  const days = ['2026-01-31', '2026-02-01', '2026-02-04', '2026-03-01']
  expect(platformRetention(days, interval, retention)).toEqual(expected)
})

test('a figure from the platform counts as old after three days, and fewer uninstalls are good', () => {
  const headline = {
    ...nothing,
    installs: figure('2026-12-28'),
    uninstalls: figure('2026-12-27'),
  }
  // From Dec 28 to Dec 31 is three days, which still counts as fresh; from Dec 27 it is four.
  const [installs, uninstalls, revenue] = platformTiles(dashboard({ headline }), '2026-12-31', word)
  expect(installs).toMatchObject({ age: 'overwolfBox.forDay Dec 28', isStale: false, figure: { isRiseGood: true } })
  expect(uninstalls).toMatchObject({ age: 'overwolfBox.stale Dec 27 4', isStale: true, figure: { isRiseGood: false } })
  expect(uninstalls?.figure?.note).toBe('overwolfBox.vsWeek -12.5%')
  // Revenue is null in the headline, so its tile exists without a figure.
  expect(revenue?.figure).toBeUndefined()
})
