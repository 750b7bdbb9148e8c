/*
 * Checks that days kept as text survive time zones, typing and month arithmetic. The first test
 * repeats the same checks in zones from far west to far east of UTC; the tables after it need no
 * zone of their own.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { addDays, addMonths, dayFormatOf, daysInWords, readDay, today, writeDay } from './day.ts'

afterEach(() => vi.unstubAllEnvs())

test.each(['Pacific/Honolulu', 'America/Sao_Paulo', 'UTC', 'Europe/Berlin', 'Asia/Tokyo', 'Pacific/Kiritimati'])(
  'a day stays the same day in %s',
  (zone) => {
    vi.stubEnv('TZ', zone)
    // Five minutes after and before local midnight: in Tokyo, 00:05 on 4 March is still 15:05 on 3
    // March in UTC, so `today` must read the local date.
    expect([today(new Date(2026, 2, 4, 0, 5)), today(new Date(2026, 2, 4, 23, 55))]).toEqual([
      '2026-03-04',
      '2026-03-04',
    ])
    // Clocks in São Paulo had no midnight on that day.
    const day = '2018-11-04'
    const formats = ['en-US', 'fr-FR', 'de-DE', 'ja-JP'].map(dayFormatOf)
    expect(formats.map((format) => writeDay(day, format))).toEqual([
      '11/04/2018',
      '04/11/2018',
      '04.11.2018',
      '2018/11/04',
    ])
    // What `writeDay` writes, `readDay` must read back in the same format.
    expect(formats.map((format) => readDay(writeDay(day, format), format))).toEqual(formats.map(() => day))
    expect([addDays(day, -1), addDays(day, 1)]).toEqual(['2018-11-03', '2018-11-05'])
    expect(['en-US', 'de-DE', 'ja-JP'].map((locale) => daysInWords(locale)(day))).toEqual([
      'November 4, 2018',
      '4. November 2018',
      '2018年11月4日',
    ])
  },
)

// Dots mean day first and four leading digits mean year first, whatever the format says. Years
// need four digits, and 0026 fails because `Date.UTC` takes 26 for 1926.
test.each([
  ['03/04/2026', 'MM/DD/YYYY', '2026-03-04'],
  ['04/03/2026', 'DD/MM/YYYY', '2026-03-04'],
  ['04032026', 'DD.MM.YYYY', '2026-03-04'],
  ['2026/3/4', 'YYYY/MM/DD', '2026-03-04'],
  [' 3 / 4 / 2026 ', 'MM/DD/YYYY', '2026-03-04'],
  ['03042026', 'MM/DD/YYYY', '2026-03-04'],
  ['4.3.2026', 'MM/DD/YYYY', '2026-03-04'],
  ['２０２６－０３－０４', 'YYYY-MM-DD', '2026-03-04'],
  ['20260304', 'YYYY-MM-DD', '2026-03-04'],
  ['2026-03-04', 'MM/DD/YYYY', '2026-03-04'],
  ['02/29/2024', 'MM/DD/YYYY', '2024-02-29'],
  ['02/29/2026', 'MM/DD/YYYY', undefined],
  ['13/04/2026', 'MM/DD/YYYY', undefined],
  ['03/04/26', 'MM/DD/YYYY', undefined],
  ['03/04/0026', 'MM/DD/YYYY', undefined],
  ['03/04/202', 'MM/DD/YYYY', undefined],
  ['', 'MM/DD/YYYY', undefined],
] as const)('"%s" as %s is read as %s', (text, format, day) => {
  expect(readDay(text, format)).toBe(day)
})

// 31 December plus two months ends on 28 February, the last day there; 13 years back from a leap
// day does too.
test.each([
  ['2026-12-31', 1, '2027-01-31'],
  ['2026-12-31', 2, '2027-02-28'],
  ['2026-03-04', -3, '2025-12-04'],
  ['2028-02-29', -12 * 13, '2015-02-28'],
])('%s and %i months is %s', (day, count, expected) => {
  expect(addMonths(day, count)).toBe(expected)
})
