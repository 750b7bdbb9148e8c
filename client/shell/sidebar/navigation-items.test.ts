/*
 * Checks the rules behind the navigation without mounting anything: which items a visitor gets,
 * whether a path is the visitor's own profile, and which section a page belongs to. Joining the
 * keys into one string compares selection and order at once.
 */
import { expect, test } from 'vitest'
import { capsuleTabs, isOwnProfile, isSectionActive, railItems } from './navigation-items.ts'

const everything = { isSignedIn: true, isMinor: false, activities: true, pathlume: true, management: true }
const keys = (items: readonly { key: string }[]) => items.map(({ key }) => key).join(' ')

test('everybody sees only what is for them', () => {
  expect(keys(railItems(everything))).toBe('feed explore content notifications activities pathlume management')
  // A signed-out minor without activities loses explore, notifications and activities; the other
  // items stay.
  expect(keys(railItems({ ...everything, isMinor: true, isSignedIn: false, activities: false }))).toBe(
    'feed content pathlume management',
  )
  expect(keys(capsuleTabs({ isMinor: true }))).toBe('feed post content')
})

test.each([
  ['/profile/night%20owl', 'night owl', true],
  // Neither can be decoded, so they count as they stand.
  ['/profile/100%', '100%', true],
  ['/profile/%E0%A4%A', 'mirelle', false],
  ['/profile/mirelle', undefined, false],
])('%s is the own profile of %s: %s', (path, name, expected) => {
  // Names are compared after decoding, so %20 matches a space. Without a name, no profile is one's
  // own.
  expect(isOwnProfile(path, name)).toBe(expected)
})

test('pages light up the section that they belong to', () => {
  expect(isSectionActive('explore', '/playlists/7')).toBe(true)
  expect(isSectionActive('content', '/captures')).toBe(true)
  expect(isSectionActive('feed', '/explore')).toBe(false)
})
