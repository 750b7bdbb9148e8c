/*
 * Runs a whole test service and checks the mail it sends by reading the HTML of the mailbox page,
 * as a person would. The service takes its time from a clock that the tests push forward, so a
 * day's expiry and the limits for a minute or a day can be tested without waiting. Data is reset
 * before each test, but the clock never goes back.
 */
import { beforeEach, expect, test } from 'vitest'
import { channelsOfKinds } from '../../../shared/notification-channels.ts'
import type { Session } from '../sign-in-as.ts'
import { runTestService } from '../test-service.ts'

const MINUTE_MS = 60_000
const DAY_MS = 86_400_000

let mirelle: Session
let passedMs = 0

const now = () => Date.now() + passedMs

const service = runTestService({ now })
const { call, statusOf } = service

beforeEach(async () => {
  passedMs += 2 * MINUTE_MS // so that the limit for each minute has passed
  await service.call('POST /__test/reset')
  mirelle = await service.as('mirelle')
})

const mailTo = async (address: string) => (await call(`GET /mailbox?to=${encodeURIComponent(address)}`)).text()
/**
 * The page lists the newest mail first, so the first token belongs to the latest request. The
 * pattern covers the whole base64url alphabet: letters, digits, "_" and "-".
 */
const tokensFor = async (address: string) =>
  Array.from((await mailTo(address)).matchAll(/confirm-email\?token=([\w-]+)/g), ([, token]) => token)
const notify = (type: string, title: string) =>
  call('POST /__test/notify', undefined, { player: 'mirelle', type, title })

const OLD = 'mirelle@kestova.example'
const NEW = 'new@kestova.example'
const ask = (email: string) => call('PATCH /api/users/me/email', mirelle, { email })
/**
 * Confirms without a session, because the link may be opened where nobody is signed in.
 */
const confirm = (token: string | undefined) => statusOf('POST /api/users/email/confirm', undefined, { token })
const status = async () => (await call('GET /api/users/me/email', mirelle)).json()

test('a new address gets mail once its link was opened, and the old one is told about it', async () => {
  expect(await (await ask(NEW)).json()).toEqual({ email: OLD, pendingEmail: NEW, editable: true })
  await notify('NEWS_DIGEST', 'Before')
  const [token] = await tokensFor(NEW)
  // The second opening succeeds because the address is already the one in the link. A token that
  // was never issued is not found.
  expect([await confirm(token), await confirm(token), await confirm('made-up')]).toEqual([204, 204, 404])
  expect(await status()).toEqual({ email: NEW, pendingEmail: null, editable: true })
  await notify('NEWS_DIGEST', 'After')
  const [toOld, toNew] = [await mailTo(OLD), await mailTo(NEW)]
  // Two parts mean that the phrase occurs once, so opening the link again sent no second warning.
  expect(toOld.split('has changed')).toHaveLength(2)
  expect([toOld, toNew].map((page) => [page.includes('Before'), page.includes('After')])).toEqual([
    [true, false],
    [false, true],
  ])
})

test('a link expires after a day, or when another address is requested', async () => {
  await ask(NEW)
  const [late] = await tokensFor(NEW)
  passedMs += DAY_MS
  mirelle = await service.as('mirelle')
  // The link is still stored, so the answer is 410 for expired and not 404.
  expect(await confirm(late)).toBe(410)
  await ask(NEW)
  const [fresh] = await tokensFor(NEW)
  // OLD is still the present address. Asking for it removes the pending link and sends nothing,
  // which is why the fresh token is then unknown instead of expired.
  await ask(OLD)
  expect([await confirm(fresh), await status()]).toEqual([404, { email: OLD, pendingEmail: null, editable: true }])
  // Five requests a minute are allowed, and two were made since the clock moved. "nowhere" is the
  // third although it is refused as an address, two more pass, and the last NEW is the sixth.
  const more = ['nowhere', NEW, NEW, NEW].map(async (email) => (await ask(email)).status)
  expect(await Promise.all(more)).toEqual([400, 200, 200, 429])
})

test('nobody gets more than a few links a day that others have asked for', async () => {
  const players = await Promise.all(['mirelle', 'brandt', 'sefa'].map(service.as))
  const statuses = []
  for (const [number, player] of players.entries()) {
    for (let time = 0; time < 11; time++) {
      // Steps over the limit for each minute, so that the refusals below come from the daily
      // limits.
      passedMs += MINUTE_MS
      const email = `Sam+${number}${time}@mail.example`
      statuses.push(await statusOf('PATCH /api/users/me/email', player, { email }))
    }
  }
  const [fine, refused] = [Array(10).fill(200), Array(11).fill(429)]
  // The first two players each reach their own limit of 10 at the eleventh try. Their 20 links use
  // up what the inbox may get, so the third player is refused from the start. Refused tries don't
  // count for the inbox, or the second player would get fewer than 10.
  expect(statuses).toEqual([...fine, 429, ...fine, 429, ...refused])
})

test('a notification is only sent in the ways that its player allows', async () => {
  const preferences = (updates: object[]) => call('PATCH /api/notifications/preferences', mirelle, { updates })
  const answer = await preferences([
    { type: 'NEWS_DIGEST', inAppEnabled: false, emailEnabled: true, pushEnabled: true },
    { type: 'CONNECTION_ACCEPTED', inAppEnabled: true, emailEnabled: false, pushEnabled: true },
  ])
  const { rows } = (await answer.json()) as { rows: { type: string }[] }
  // The answer holds the rows of all kinds, not just the two that were changed.
  expect(rows).toHaveLength(Object.keys(channelsOfKinds).length)
  expect(rows.find(({ type }) => type === 'NEWS_DIGEST')).toMatchObject({ inAppEnabled: false, emailEnabled: true })
  await notify('NEWS_DIGEST', 'This week')
  await notify('CONNECTION_ACCEPTED', 'Sefa accepted')
  // This kind keeps its preferences from the reset, which show it in the app but don't mail it.
  await notify('POST_LIKED', 'Sefa liked it')
  const list = await (await call('GET /api/notifications', mirelle)).text()
  const mail = await mailTo(OLD)
  const titles = ['This week', 'Sefa accepted', 'Sefa liked it']
  expect(titles.map((title) => [list.includes(title), mail.includes(title)])).toEqual([
    [false, true],
    [true, false],
    [true, false],
  ])
})
