/*
 * Runs checkChannelLink over good and bad links and compares each problem as one string, such as
 * "wrong-platform YOUTUBE".
 */
import { expect, test } from 'vitest'
import { checkChannelLink } from './creator-channel-links.ts'

// The TikTok link that mentions youtube.com is reported as YOUTUBE, because that platform comes
// earlier in the search order.
test.each([
  ['TWITCH', 'https://m.twitch.tv/ann/', undefined],
  ['TWITCH', 'twitch.tv/an', 'not-a-channel'],
  ['TWITCH', 'TWITCH.TV/ann', 'not-a-channel'],
  ['TWITCH', 'youtube.com/@ann', 'wrong-platform YOUTUBE'],
  ['TWITCH', 'tiktok.com/@a?from=youtube.com', 'wrong-platform YOUTUBE'],
  ['YOUTUBE', 'www.youtube.com/channel/UC-1_x', undefined],
  ['YOUTUBE', 'youtube.com/@ann?sub=1', 'not-a-channel'],
  ['INSTAGRAM', 'm.instagram.com/ann', 'not-a-channel'],
  ['TIKTOK', ' tiktok.com/@ann.b ', undefined],
  ['TIKTOK', ' ', 'empty'],
] as const)('%s: %s is %s', (platform, url, expected) => {
  const problem = checkChannelLink(platform, url)
  expect(problem && Object.values(problem).join(' ')).toBe(expected)
})
