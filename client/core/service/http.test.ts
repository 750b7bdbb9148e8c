/*
 * Sends calls through `api` with a small made-up session connected to it, and checks when a
 * refused call leads to a refresh, a second try or a new sign-in. The session's state lies in
 * `token`, `own` and `isRestoring`, which tests change while calls are under way. The other tests
 * check how paths are built and what a failure tells.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { fakeService } from '../../test/fakes.ts'
import {
  api,
  connectSession,
  failureText,
  httpStatusOf,
  isRateLimited,
  isSignedOut,
  onRefused,
  optionalAuthConfig,
  path,
  type RefreshResult,
} from './http.ts'

let token = 'old'
/** Those of the player who is signed in. */
let own = ['old', 'new']
const reauthenticate = vi.fn<() => Promise<void>>(async () => {})
const refresh = vi.fn<() => Promise<RefreshResult>>()
const silenced = vi.fn<(until: string | undefined) => void>()
let isRestoring = false

beforeEach(() => {
  token = 'old'
  own = ['old', 'new']
  isRestoring = false
  reauthenticate.mockClear()
  // A refresh succeeds unless a test says otherwise, and swaps the token that the next try will
  // carry.
  refresh.mockReset().mockImplementation(async () => {
    token = 'new'
    return 'refreshed'
  })
  const isOwn = (each: string) => own.includes(each)
  connectSession({
    token: () => token,
    isOwn,
    // Read anew at each call, so a test can change it after the session is connected.
    isRestoring: () => isRestoring,
    refresh,
    reauthenticate,
    missing() {},
    silenced,
  })
})
afterEach(() => connectSession())

const send = async (method: string, route: string) =>
  (await api.request({ method, path: route, ...optionalAuthConfig() })).data

/** Lets only the new token in. */
const guarded = (request: RequestInit) =>
  new Headers(request.headers).get('authorization') === 'Bearer new' ? { ok: true } : 401

test.each([
  ['a/b?c=1#d', '/api/users/a%2Fb%3Fc%3D1%23d'],
  ['Ülo & co', '/api/users/%C3%9Clo%20%26%20co'],
])('%s stays inside its own segment', (name, expected) => {
  expect(path`/api/users/${name}`).toBe(expected)
})

// Encoding leaves dots as they are, and an address with `.` or `..` as a segment would be resolved
// to another path; an empty name would drop the segment's content.
test.each(['.', '..', ''])('"%s" is refused as a segment', (name) => {
  expect(() => path`/api/users/${name}/clips`).toThrow('cannot be part of a path')
})

test('a player whom staff keep from writing hears until when; any other refusal may mean new rights', async () => {
  fakeService({})
  const refused = vi.fn<() => void>()
  onRefused(refused)
  // The first refusal carries the code and the end of a suspension, the second neither, so each
  // must reach a different listener.
  for (const body of [{ code: 'SUSPENDED', until: '2027-01-08T00:00:00.000Z' }, { code: 'FORBIDDEN' }]) {
    vi.stubGlobal('fetch', async () => Response.json(body, { status: 403 }))
    await expect(send('POST', '/a')).rejects.toMatchObject({ status: 403 })
  }
  expect(silenced.mock.calls).toEqual([['2027-01-08T00:00:00.000Z']])
  expect(refused).toHaveBeenCalledOnce()
})

test('a burst of refused calls brings one refresh, and every call its answer', async () => {
  const service = fakeService({ 'GET /a': guarded, 'GET /b': guarded })
  let running: Promise<RefreshResult> | undefined
  // Taken before the mock is replaced, as the new one calls it. `running` then hands the same
  // refresh to all three calls.
  const once = refresh.getMockImplementation()
  refresh.mockImplementation(() => (running ??= once?.() ?? Promise.resolve('transient')))

  const answers = await Promise.all(['/a', '/b', '/a'].map((route) => send('GET', route)))
  expect(answers).toEqual([{ ok: true }, { ok: true }, { ok: true }])
  // Three calls are refused with the old token, and each goes out once more with the new one.
  expect(service.calls).toHaveLength(6)
  expect(reauthenticate).not.toHaveBeenCalled()
})

test('a refused call is not repeated in the name of whoever has signed in meanwhile', async () => {
  const service = fakeService({
    'POST /a'() {
      // The sign-in changes while the call is under way, so the token it was sent with is no
      // longer among the player's own.
      token = 'another'
      own = ['another']
      return 401
    },
  })
  await expect(send('POST', '/a')).rejects.toMatchObject({ status: 401 })
  // One call, no refresh and no new sign-in: the refusal belongs to a session that is over.
  expect([service.calls.length, refresh.mock.calls.length, reauthenticate.mock.calls.length]).toEqual([1, 0, 0])
})

test('a call that is refused again after the refresh ends the session once', async () => {
  const service = fakeService({ 'GET /a': 401 })
  const calls = await Promise.allSettled([send('GET', '/a'), send('GET', '/a')])
  expect(calls.map(({ status }) => status)).toEqual(['rejected', 'rejected'])
  // Two calls with two tries each; the second refusals together ask for a sign-in only once.
  expect(service.calls).toHaveLength(4)
  expect(reauthenticate).toHaveBeenCalledTimes(1)
})

test.each([
  ['transient', 0],
  ['invalid_grant', 1],
  ['no_token', 1],
] as const)('a refresh that ends as %s asks %i times for a new sign-in', async (result, times) => {
  const service = fakeService({ 'GET /a': 401 })
  refresh.mockResolvedValue(result)
  const failure = await send('GET', '/a').catch((error: unknown) => error)
  // The status stays 401 in all three cases, but the failure counts as signed out only where a new
  // sign-in was asked for. After a passing trouble the session goes on.
  expect([httpStatusOf(failure), isSignedOut(failure)]).toEqual([401, times === 1])
  expect(service.calls).toHaveLength(1)
  expect(reauthenticate).toHaveBeenCalledTimes(times)
})

test.each(['while the session is restored', 'while nobody is signed in'])(
  '%s a refusal is just a failure',
  async (when) => {
    fakeService({ 'GET /a': 401 })
    if (when.includes('restored')) isRestoring = true
    else token = ''
    // The caller gets the plain 401, as there is no settled session that a refresh could renew.
    await expect(send('GET', '/a')).rejects.toMatchObject({ status: 401 })
    expect(refresh).not.toHaveBeenCalled()
  },
)

test('a failure tells its status and message, and nothing of the request', async () => {
  token = 'secret-token'
  fakeService({ 'GET /a': 429 })
  const error = await send('GET', '/a').catch((failure: unknown) => failure)
  expect(isRateLimited(error)).toBe(true)
  expect(failureText(error)).toMatch(/^429 /)
  // The stack is looked at separately, because `JSON.stringify` leaves out an error's own message
  // and stack.
  expect(JSON.stringify(error) + String((error as Error).stack)).not.toContain('secret-token')
})
