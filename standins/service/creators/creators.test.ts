/*
 * Runs the creator program from end to end over HTTP: applications, invitations, terms, signup
 * codes and broadcasts. Each test starts from reset data and fresh sessions for a staff member and
 * a player. The service reads its time from a clock that the tests can move, so waiting periods
 * and terms pass at once.
 */
import { beforeEach, expect, test } from 'vitest'
import type { Session } from '../sign-in-as.ts'
import { runTestService } from '../test-service.ts'

const DAY_MS = 86_400_000

let staff: Session
let mirelle: Session
/**
 * Only grows: the reset before each test doesn't turn the clock back, so later tests run with the
 * days added by earlier ones. Compare dates with `now()`, not with `Date.now()`.
 */
let passedMs = 0

const now = () => Date.now() + passedMs

const service = runTestService({ now })
const { as, call, statusOf } = service

beforeEach(async () => {
  await service.call('POST /__test/reset')
  await signIn()
})

async function signIn() {
  staff = await as('kestrel')
  mirelle = await as('mirelle')
}
/** Moves the clock forward, and signs in again because the tokens have expired. */
async function wait(days: number) {
  passedMs += days * DAY_MS
  await signIn()
}

const read = async (...request: Parameters<typeof call>) => (await (await call(...request)).json()) as any
const stateOf = (session: Session) => read('GET /api/creators/me', session)

const CREATORS = '/api/management/creators'
const application = {
  creatorName: 'Mirelle',
  channels: [{ platform: 'TWITCH', url: 'twitch.tv/mirelle_plays' }],
  largestFollowing: 1200,
  contentDescription: 'Boats at night',
}
async function apply() {
  const { applicationId } = await read('POST /api/creators/applications', mirelle, application)
  return applicationId as string
}

test('accepting an application gives the player membership, badge, term and code', async () => {
  const id = await apply()
  // A pending application blocks a second one.
  expect([
    (await stateOf(mirelle)).state,
    await statusOf('POST /api/creators/applications', mirelle, application),
  ]).toEqual(['PENDING', 409])
  const accept = `POST ${CREATORS}/applications/${id}/accept`
  // The player may not decide, staff may, and the second acceptance finds the application decided
  // already.
  expect([
    await statusOf(accept, mirelle, {}),
    await statusOf(accept, staff, {}),
    await statusOf(accept, staff, {}),
  ]).toEqual([403, 200, 409])
  expect(await stateOf(mirelle)).toMatchObject({ state: 'ACTIVE', termNumber: 1 })
  expect(await read('GET /api/creators/me/dashboard', mirelle)).toMatchObject({ termDay: 1, code: 'MIRELLE' })
  expect(await read('GET /api/users/authorized', mirelle)).toMatchObject({ verified: true })
  expect(await read('GET /api/cloud-clips/me/allowance', mirelle)).toMatchObject({ limitBytes: 150 * 1024 ** 3 })
})

test('a rejected player may apply again after 30 days', async () => {
  const id = await apply()
  await call(`POST ${CREATORS}/applications/${id}/reject`, staff, { note: 'Early' })
  const { state, reapplyAt } = await stateOf(mirelle)
  // Rounded, because a little time passes between the rejection and this check.
  expect([state, Math.round((Date.parse(reapplyAt) - now()) / DAY_MS)]).toEqual(['REJECTED', 30])
  expect(await statusOf('POST /api/creators/applications', mirelle, application)).toBe(409)
  await wait(31)
  expect((await stateOf(mirelle)).state).toBe('NOT_APPLIED')
  expect(await statusOf('POST /api/creators/applications', mirelle, application)).toBe(201)
})

test('an invited player can join, and a term ends automatically unless it is renewed', async () => {
  const tamsin = await as('tamsin')
  expect(await statusOf('POST /api/creators/join', mirelle)).toBe(403)
  expect(await read('POST /api/creators/join', tamsin)).toMatchObject({ state: 'ACTIVE', termNumber: 1 })
  expect(await read('GET /api/creators/me/dashboard', tamsin)).toMatchObject({ code: 'TAMSIN', signupsThisTerm: 0 })
  // Three calendar months span at most 92 days, so 93 days end the term whatever the date is.
  await wait(93)
  // `wait` renews only the sessions of staff and mirelle, so tamsin needs a new one here.
  const later = await as('tamsin')
  expect([await stateOf(later), await statusOf('GET /api/creators/me/dashboard', later)]).toEqual([
    { state: 'ENDED' },
    204,
  ])
})

test('a repeated request renews a term only once, and the new term counts signups from zero', async () => {
  // Uses `fetch` directly in order to set the idempotency key.
  const renew = async (key: string) => {
    const headers = { authorization: `Bearer ${staff.access_token}`, 'idempotency-key': key }
    const address = `${service.url}${CREATORS}/memberships/membership-player-okto9/renew`
    return ((await (await fetch(address, { method: 'POST', headers })).json()) as { termNumber: number }).termNumber
  }
  const signups = `PATCH ${CREATORS}/memberships/membership-player-okto9/signups`
  const corrected = await read(signups, staff, { signupsThisTerm: 500 })
  const okto = await as('okto9')
  expect([corrected.signupsThisTerm, (await read('GET /api/creators/me/dashboard', okto)).signupsThisTerm]).toEqual([
    500, 500,
  ])
  // Okto9 starts in term 3. Both simultaneous requests with key "a" and the later one answer with
  // term 4, and only the new key "b" starts term 5.
  expect([...(await Promise.all([renew('a'), renew('a')])), await renew('a'), await renew('b')]).toEqual([4, 4, 4, 5])
  // The correction to 500 belonged to the old term and isn't carried over.
  expect((await read('GET /api/creators/me/dashboard', okto)).signupsThisTerm).toBe(0)
})

test("a code that is turned off counts nobody, but can't be used for another", async () => {
  const lookUp = () => statusOf('GET /api/signup-codes/lookup?code=night', undefined)
  // The code is stored trimmed and in capitals, yet the lookup with small letters finds it.
  const code = await read('POST /api/management/signup-codes', staff, { code: ' night ', name: 'Night shift' })
  expect([code.code, await lookUp()]).toEqual(['NIGHT', 200])
  await call(`PATCH /api/management/signup-codes/${code.codeId}`, staff, { active: false })
  expect([
    await lookUp(),
    await statusOf('POST /api/management/signup-codes', staff, { code: 'NIGHT', name: 'x' }),
  ]).toEqual([204, 409])
})

test('a mail to all creators is sent once, and not to those who have unsubscribed', async () => {
  const letter = { subject: 'New perks', markdown: 'Look at **these**' }
  const audience = async () => (await read(`GET ${CREATORS}/broadcast/audience`, staff)).creators
  const send = async () => read(`POST ${CREATORS}/broadcast`, staff, letter)
  const mailbox = async () => (await call('GET /mailbox?to=okto9%40kestova.example')).text()

  const before = await audience()
  // Sent together so that one meets the other while it is still going out. Either may win, hence
  // the sorted statuses.
  const answers = await Promise.all([
    call(`POST ${CREATORS}/broadcast`, staff, letter),
    call(`POST ${CREATORS}/broadcast`, staff, letter),
  ])
  expect(answers.map(({ status }) => status).toSorted()).toEqual([200, 409])
  expect(await mailbox()).toContain('Look at <strong>these</strong>')

  const [link] = /\/unsubscribe\?token=[\w-]+/.exec(await mailbox()) ?? []
  // Opening the link changes nothing, as the unchanged audience shows. Only the POST below
  // unsubscribes.
  await call(`GET ${link}`)
  expect(await audience()).toBe(before)
  expect(await (await call(`POST ${link}`)).text()).toContain('any more')
  expect([await audience(), (await send()).sent]).toEqual([before - 1, before - 1])
  // The second broadcast went to everybody else, so okto9 still has just the first letter.
  expect((await mailbox()).match(/<h2[^>]*>New perks/g)).toHaveLength(1)
})
