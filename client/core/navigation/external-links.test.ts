import { expect, test } from 'vitest'
import { normalizeLink } from './external-links.ts'

test.each([
  ['twitch.tv/mirelle', 'https://twitch.tv/mirelle'],
  ['//twitch.tv', 'https://twitch.tv'],
  [' HTTP://Twitch.tv ', 'HTTP://Twitch.tv'],
])('%s becomes %s', (text, expected) => {
  expect(normalizeLink(text)).toBe(expected)
})
