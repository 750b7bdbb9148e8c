/*
 * Checks how tags are made readable and which trailers may start by themselves.
 */
import { expect, test } from 'vitest'
import { isAutoplayFriendly, prettyTag } from './game-card.ts'

test.each([
  ['OPEN_WORLD', 'Open World'],
  ['roguelikeDeckbuilder', 'Roguelike Deckbuilder'],
])('%s is shown as %s', (tag, text) => {
  expect(prettyTag(tag)).toBe(text)
})

// The last three are a host that merely contains the store's name, the cover's own host, and an
// address without a host.
test.each([
  ['YOUTUBE', 'https://youtu.be/abc', true],
  ['STEAM', 'https://video.steamstatic.com/a.m3u8', true],
  ['STEAM', 'https://steamstatic.com.evil.test/a.mp4', false],
  ['STEAM', 'https://covers.test/a.mp4', true],
  ['STEAM', 'a.mp4', false],
])('a %s trailer at %s may play automatically: %s', (source, url, isFriendly) => {
  expect(isAutoplayFriendly({ source, url }, 'https://covers.test/a.webp')).toBe(isFriendly)
})
