/*
 * Checks how visitors are attributed, how addresses are redacted and how events are held and sent,
 * mostly by running the real modules together. Cookies, the clock and sendBeacon are replaced
 * where a test needs to steer or read them. Results are read back through the modules' own
 * readers, or from the batches that reach the fake beacon.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { captureCampaign, readAcquisitionCookie, readSignUpSource, takeHandOver } from './acquisition.ts'
import { captureEvent, holdEvents, identifyUser, initAnalytics, resetAnalytics, setAuthState } from './analytics.ts'
import { isSignInReturn, redactUrl } from './redaction.ts'
import { forgetTypedCode, readReferral, storeReferralCode, storeReferralProfile } from './referral.ts'

/** Cookies of a page without a secure address, where the browser would keep none of them. */
function fakeCookies() {
  let jar = ''
  vi.spyOn(document, 'cookie', 'get').mockImplementation(() => jar)
  // Only the pair before the first semicolon is kept, without Path or Max-Age. The jar holds a
  // single cookie, so writing one of another name would replace it.
  vi.spyOn(document, 'cookie', 'set').mockImplementation((cookie) => {
    jar = cookie.split(';')[0] ?? ''
  })
}

beforeEach(fakeCookies)
afterEach(() => vi.restoreAllMocks())

test.each([
  [
    'https://k.test/authorize?code=a&state=b&tab=c',
    'https://k.test/authorize?code=redacted&state=redacted&tab=c',
    true,
  ],
  ['https://k.test/#/confirm-email?token=a', 'https://k.test/#/confirm-email?token=redacted', true],
  ['https://k.test/feed#access_token=a&x=1', 'https://k.test/feed#access_token=redacted&x=1', false],
  ['https://k.test/feed?codec=h264', 'https://k.test/feed?codec=h264', false],
])('%s is counted as %s', (url, expected, isReturn) => {
  // The "codec" row shows that a key must match as a whole: "code" inside a longer name is left
  // alone.
  expect([redactUrl(url), isSignInReturn(url)]).toEqual([expected, isReturn])
})

test('the first way in is kept, and a code may join it', () => {
  // Stores utm_source "a"; the referrer is ignored because a campaign was found. The second call
  // cannot replace "a" with "b" but adds the code as "ABC", and the third finds a code already
  // there.
  captureCampaign('https://k.test/?utm_source=a', 'https://news.test/')
  captureCampaign('https://k.test/?utm_source=b&ref=abc', '')
  captureCampaign('https://k.test/?ref=other', '')
  expect(readAcquisitionCookie()).toEqual({ utm_source: 'a', ref: 'ABC' })
})

test('a visitor without a campaign came from another site', () => {
  // Uses the page's own origin, so that only the referrer is foreign. With no utm values its host
  // name is stored instead.
  captureCampaign(`${location.origin}/feed`, 'https://news.test/post')
  expect(readSignUpSource()).toEqual({ acquisition: { referring_domain: 'news.test' }, bridge: 'web_cookie' })
})

test('the desktop learns from its sign-in how the player came', () => {
  vi.stubGlobal('electronAPI', {})
  // The acq value is itself a query, so it is encoded; otherwise its "&" would end it and "ref"
  // would become a parameter of the link.
  takeHandOver(`kestova-desktop://callback?code=x&acq=${encodeURIComponent('utm_source=a&ref=abc')}&wid=v1`)
  expect(readSignUpSource()).toMatchObject({ acquisition: { utm_source: 'a' }, webId: 'v1', bridge: 'desktop_login' })
  expect(readReferral()?.code).toBe('ABC')
  // A link with neither acq nor wid removes the earlier hand-over.
  takeHandOver('kestova-desktop://callback?code=x')
  expect(readSignUpSource()).toEqual({ acquisition: {}, bridge: 'none' })
})

test('the first profile and the last code count, for 30 days', () => {
  vi.useFakeTimers()
  storeReferralProfile('mirelle')
  storeReferralProfile('okto')
  storeReferralCode(' abc ')
  expect(readReferral()).toMatchObject({ code: 'ABC', profile: 'mirelle' })
  // One millisecond past the limit, since a record of exactly 30 days still counts.
  vi.advanceTimersByTime(30 * 86_400_000 + 1)
  expect(readReferral()).toBeUndefined()
})

test('a typed code that the player takes back thanks nobody', () => {
  storeReferralProfile('mirelle')
  storeReferralCode('abc', { isTyped: true })
  forgetTypedCode()
  expect(readReferral()).toEqual({ profile: 'mirelle', storedAt: expect.any(Number) })
})

test('a browser that sends no events still does what they count', () => {
  vi.stubGlobal('navigator', {})
  // The navigator has no sendBeacon, so calling it throws within the client, which catches it. The
  // beacon option makes that happen inside captureEvent and not later in a timer.
  initAnalytics({ projectKey: 'test', ingestionUrl: 'https://events.test' })
  expect(() => captureEvent('download_initiated', {}, { beacon: true })).not.toThrow()
})

test('held events leave in order with their own times, and the staff’s never do', () => {
  vi.useFakeTimers({ now: 1000 })
  const sent: { event: string; timestamp: string; properties: Record<string, unknown> }[] = []
  vi.stubGlobal('navigator', {
    sendBeacon: (_url: string, body: string) => sent.push(...JSON.parse(body).events),
  })
  initAnalytics({ projectKey: 'test', ingestionUrl: 'https://events.test' })
  holdEvents()
  // Makes 101 events, one more than may be held. Event 0 falls out, and event 1, captured at 1000
  // + 1 ms, becomes the first to be sent.
  for (let number = 0; number <= 100; number++) {
    captureEvent(`event ${number}`, { path: '/authorize?code=secret' })
    vi.advanceTimersByTime(1)
  }
  expect(sent).toEqual([])
  // Moves the held events into the client's queue before the staff member is identified, so they
  // still leave. "work" comes afterwards and is dropped.
  setAuthState('guest')
  identifyUser({ userId: 's', displayName: 'staff', staff: true }, undefined)
  captureEvent('work')
  vi.runAllTimers()

  expect(sent).toHaveLength(100)
  expect(sent[0]).toMatchObject({ event: 'event 1', timestamp: new Date(1001).toISOString() })
  expect(sent[0]?.properties).toMatchObject({ auth_state: 'guest', path: '/authorize?code=redacted' })
  resetAnalytics()
})
