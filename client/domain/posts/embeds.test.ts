/*
 * Checks which links `embeddedPlayerOf` turns into a frame address and which it refuses, with a
 * configured site that differs from the page's own origin, except in the last test.
 */
import { beforeEach, expect, test } from 'vitest'
import { setConfig } from '../../core/config.ts'
import { embeddedPlayerOf } from './embeds.ts'

const SITE = 'https://site.test'
const PLAY = 'autoplay=1&muted=1'

// Set anew before each test, because the last one changes `siteUrl`.
beforeEach(() => setConfig({ serviceUrl: SITE, issuer: SITE, clientId: 'client', audience: 'api', siteUrl: SITE }))

// The first three come back with the play parameters, joined by `?` or, where the link already has
// a query, by `&`. The others fail on the scheme, the path, a host that merely begins like a known
// one, the page's own origin, or, for the last, on having no origin to parse.
test.each([
  ['https://www.youtube-nocookie.com/embed/a1', `https://www.youtube-nocookie.com/embed/a1?${PLAY}`],
  ['https://clips.twitch.tv/embed?clip=a1', `https://clips.twitch.tv/embed?clip=a1&${PLAY}`],
  [`${SITE}/youtube-embed.html?id=a1`, `${SITE}/youtube-embed.html?id=a1&${PLAY}`],

  ['javascript:electronAPI.quit()', undefined],
  ['data:text/html,<script>1</script>', undefined],
  ['http://www.youtube.com/embed/a1', undefined],
  ['https://www.youtube.com/redirect?q=https://elsewhere.test', undefined],
  ['https://www.youtube.com.elsewhere.test/embed/a1', undefined],
  [`${SITE}/feed`, undefined],
  [`${window.location.origin}/youtube-embed.html?id=a1`, undefined],
  ['/youtube-embed.html', undefined],
])('the frame of %s', (link, address) => {
  expect(embeddedPlayerOf(link)).toBe(address)
})

test('the relay page is never framed by its own site', () => {
  const { origin } = window.location
  // With `siteUrl` on the page's own origin the link does count as the relay page, so the refusal
  // comes from the comparison with `window.location.origin` alone.
  setConfig({ serviceUrl: SITE, issuer: SITE, clientId: 'client', audience: 'api', siteUrl: origin })
  expect(embeddedPlayerOf(`${origin}/youtube-embed.html?id=a1`)).toBeUndefined()
})
