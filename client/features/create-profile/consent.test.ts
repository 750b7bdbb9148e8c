/*
 * Checks how agreed groups of mails become notification updates, for a new player without stored
 * rows and for one who has some.
 */
import { expect, test } from 'vitest'
import { allConsents, consentUpdates, storedConsents } from './consent.ts'

const row = (type: string, emailEnabled: boolean) => ({ type, emailEnabled, inAppEnabled: false, pushEnabled: false })
const mailed = (updates: ReturnType<typeof consentUpdates>) =>
  Object.fromEntries(updates.map(({ type, emailEnabled }) => [type, emailEnabled]))

test('a new player only agrees to what they were asked about', () => {
  // Recommendations are agreed to here, but the `false` below says that they weren't shown, so
  // their mails must stay off.
  const consents = { ...allConsents(true), news: false }
  expect(mailed(consentUpdates(consents, false))).toEqual({
    CONNECTION_REQUEST: true,
    CONNECTION_ACCEPTED: true,
    PLAYLIST_LIKE_MILESTONE: true,
    UPDATE_LOG: false,
    NEWS_ARTICLE: false,
    NEWS_DIGEST: false,
    MARKETING_PATHLUME: false,
  })
})

test('an existing player keeps the settings that they were not asked about', () => {
  // `CONNECTION_ACCEPTED` has no row, so its group counts as not agreed to, even though
  // `CONNECTION_REQUEST` is on.
  const stored = [
    row('CONNECTION_REQUEST', true),
    row('PLAYLIST_LIKE_MILESTONE', true),
    row('MARKETING_PATHLUME', true),
  ]
  const consents = storedConsents(stored)
  expect(consents).toEqual({ followRequests: false, milestones: true, news: false, recommendations: true })
  const updates = consentUpdates(consents, false, stored)
  expect(updates).toContainEqual(row('PLAYLIST_LIKE_MILESTONE', true))
  expect(mailed(updates)).not.toHaveProperty('MARKETING_PATHLUME')
})
