/*
 * Checks the link of a post with and without a slug, and when sharing ends in the clipboard. The
 * second table replaces `navigator` and looks only at what was written there.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { setConfig } from '../../core/config.ts'
import { inSetup } from '../../test/in-setup.ts'
import { postShareLink } from './share-links.ts'
import { useShare } from './use-share.ts'

const SITE = 'https://site.test'
/**
 * The two slashes at the end show that the base loses all of them.
 */
const links = { shortLinks: 'https://ksto.test//' }
beforeEach(() =>
  setConfig({ serviceUrl: SITE, issuer: SITE, clientId: 'client', audience: 'api', siteUrl: SITE, links }),
)

test.each([
  [{ postId: 'p1', slug: 'last-round' }, 'https://ksto.test/posts/last-round'],
  [{ postId: 'p1', slug: null }, 'https://ksto.test/posts/p1'],
])('the link of %o', (post, link) => expect(postShareLink(post)).toBe(link))

test.each<[string, share: (() => Promise<void>) | undefined, copied: boolean]>([
  ['without a share sheet', undefined, true],
  ['with one', async () => {}, false],
  ['closed by the player', () => Promise.reject(new DOMException('', 'AbortError')), false],
  ['that fails', () => Promise.reject(new Error('no such app')), true],
])('sharing %s', async (_case, share, copied) => {
  const writeText = vi.fn<(text: string) => Promise<void>>(async () => {})
  // Without a sheet the key is left out altogether: `'share' in navigator` would be true even for
  // a key that holds undefined.
  vi.stubGlobal('navigator', { language: 'en-US', clipboard: { writeText }, ...(share && { share }) })
  await inSetup(useShare).share({ url: SITE })
  expect(writeText.mock.calls).toEqual(copied ? [[SITE]] : [])
})
