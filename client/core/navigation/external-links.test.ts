/*
 * Checks how typed text becomes an address, and which texts `webAddress` turns down.
 */
import { expect, test } from 'vitest'
import { normalizeLink, webAddress } from './external-links.ts'

test.each([
  ['twitch.tv/mirelle', 'https://twitch.tv/mirelle'],
  ['//twitch.tv', 'https://twitch.tv'],
  [' HTTP://Twitch.tv ', 'HTTP://Twitch.tv'],
])('%s becomes %s', (text, expected) => {
  expect(normalizeLink(text)).toBe(expected)
})

// The digit after the colon makes `localhost:8080` a host with a port, while `steam:` counts as a
// scheme.
test.each([
  ['twitch.tv/mirelle', 'https://twitch.tv/mirelle'],
  ['localhost:8080/x', 'https://localhost:8080/x'],
  [' javascript:alert(1)', undefined],
  ['steam://run/7', undefined],
  ['not a page', undefined],
  [null, undefined],
])('"%s" leads to the page %s', (text, expected) => {
  expect(webAddress(text)).toBe(expected)
})
