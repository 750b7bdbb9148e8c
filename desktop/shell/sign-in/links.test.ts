/*
 * Checks how links of the program are told apart, translated into paths of the client and held
 * back until a page listens.
 */
import { expect, test } from 'vitest'
import { createLinkDelivery, isSignInCallback, routeLink } from './links.ts'

const ID = '0b5f4a6e-1c2d-4e3f-8a9b-0c1d2e3f4a5b'

// An id in capitals comes out in small letters, a slash at the end makes no difference, and the
// query of an integration is passed on unchanged. What leads nowhere gives undefined.
test.each([
  ['kestova-desktop://clips', '/captures?tab=clips'],
  ['kestova-desktop://styles', '/content?tab=styles'],
  ['kestova-desktop://styles/', '/content?tab=styles'],
  [`kestova-desktop://styles/${ID.toUpperCase()}`, `/community/styles/${ID}`],
  ['kestova-desktop://styles/other', undefined],
  ['kestova-desktop://integrations?provider=twitch&ok=1', '/integrations/returned?provider=twitch&ok=1'],
  ['kestova-desktop://elsewhere', undefined],
  ['not a link', undefined],
])('%s leads to %s', (link, path) => expect(routeLink(link)).toBe(path))

// A parameter has to be called exactly `code` or `state`; `mycode` does not count.
test.each([
  ['kestova-desktop://callback', true],
  ['kestova-desktop://done?a=1&state=x', true],
  ['kestova-desktop://clips?mycode=1', false],
])('%s is a sign-in callback: %s', (link, expected) => expect(isSignInCallback(link)).toBe(expected))

test('a link waits for a page that listens, and is handed over exactly once', () => {
  const sent: string[] = []
  const links = createLinkDelivery({
    sendSignIn: (link) => sent.push(link),
    sendRoute: (path) => sent.push(path),
  })
  const callback = 'kestova-desktop://callback?code=1'

  links.deliver(callback)
  links.deliver('kestova-desktop://clips')
  expect(sent).toEqual([])
  // The first take hands over the sign-in link and empties its place. It also sends the waiting
  // route, which is why `sent` holds the clips path afterwards.
  expect([links.takeSignInLink(), links.takeSignInLink()]).toEqual([callback, undefined])
  expect(sent).toEqual(['/captures?tab=clips'])

  links.deliver(callback)
  links.pageLeft() // the page reloads
  links.deliver('kestova-desktop://styles')
  // The callback came while the page listened and went out at once; the styles link came after it
  // had left and waits.
  expect(sent).toEqual(['/captures?tab=clips', callback])
  links.takeSignInLink()
  expect(sent.at(-1)).toBe('/content?tab=styles')

  links.pageLeft()
  links.deliver(callback)
  links.deliver('kestova-desktop://clips')
  // The waiting sign-in link has to be sent here, as nobody takes the answer. The route goes
  // first.
  links.pageReturned() // it asks for nothing, as it has listened before
  links.deliver('kestova-desktop://styles')
  expect(sent.slice(-3)).toEqual(['/captures?tab=clips', callback, '/content?tab=styles'])
})
