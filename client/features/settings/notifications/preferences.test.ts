/*
 * Checks how the kinds of notifications are filtered for a viewer, and how stored cells lead to an
 * update, a forbidden cell or a match with the defaults. `stored` builds a single row with all
 * channels on and nothing forbidden, so a test names only what differs. The counts come from the
 * real shared table, so a new kind there can change them.
 */
import { expect, test } from 'vitest'
import type { NotificationPreferences } from '../../../domain/notifications/notification-api.ts'
import { areDefaults, defaultsOf, isForbidden, typesFor, withCell } from './preferences.ts'

const everything = { hasPathlume: true, hasActivities: true, isAdmin: true }
const open = { inAppCellForbidden: false, emailCellForbidden: false, pushCellForbidden: false }
const stored = (type: string, change = {}): NotificationPreferences => ({
  rows: [{ type, inAppEnabled: true, emailEnabled: true, pushEnabled: true, ...open, ...change }],
})

// Each flag takes its own kinds away: 40 − 2 for admins = 38, then 38 − 9 activities = 29, or 38 −
// 4 = 34 without Pathlume.
test.each([
  [{}, 40],
  [{ isAdmin: false }, 38],
  [{ isAdmin: false, hasActivities: false }, 29],
  [{ isAdmin: false, hasPathlume: false }, 34],
])('with %o there are %i kinds of notifications to choose from', (change, count) => {
  expect(typesFor({ ...everything, ...change })).toHaveLength(count)
})

test('changing a cell keeps the others of its row, which are on if nothing is stored', () => {
  const others = { type: 'NEWS_DIGEST', inAppEnabled: true, emailEnabled: false }
  // The whole object is compared, so the row's `…CellForbidden` flags must not end up in the
  // update.
  expect(withCell(stored('NEWS_DIGEST', { emailEnabled: false }), 'NEWS_DIGEST', 'push', false)).toEqual({
    ...others,
    pushEnabled: false,
  })
  expect(withCell({ rows: [] }, 'NEWS_DIGEST', 'email', false)).toEqual({ ...others, pushEnabled: true })
})

test.each([
  ['ACHIEVEMENT', {}, true],
  ['ACHIEVEMENT', { emailEnabled: false }, true], // there is no such mail
  ['ACHIEVEMENT', { pushEnabled: false }, false],
  ['ACHIEVEMENT', { pushEnabled: false, pushCellForbidden: true }, true],
  ['CONNECTION_REQUEST', {}, false],
])('%s with %o is at its defaults: %s', (type, change, isDefault) => {
  // The stored row is an ACHIEVEMENT in each case, so CONNECTION_REQUEST is a type without a row.
  expect(areDefaults(stored('ACHIEVEMENT', change), [type])).toBe(isDefault)
})

test('the defaults are on for every way that a kind of notification has', () => {
  expect(defaultsOf(['CLIP_TRIM_FAILED'])).toEqual([
    { type: 'CLIP_TRIM_FAILED', inAppEnabled: true, emailEnabled: false, pushEnabled: false },
  ])
  // Nothing is stored here, so the answer comes from the shared table alone.
  expect(isForbidden(null, 'NEWS_ARTICLE', 'inApp')).toBe(true)
})
