/*
 * Checks the update note and the named settings through HTTP calls to a running test service. The
 * staff session is opened once before the tests and shared by them.
 */
import { beforeAll, expect, test } from 'vitest'
import type { Session } from '../sign-in-as.ts'
import { runTestService } from '../test-service.ts'

let staff: Session

const service = runTestService()
const { call } = service

beforeAll(async () => {
  staff = await service.as('kestrel')
})

/**
 * Read as text because the answer has an empty body while no note is published, which would not
 * parse as JSON.
 */
const shown = async () => (await call('GET /api/update-log/current')).text()
/**
 * Matches headings that begin with "Nine", so a second mail titled "Nine, corrected" would be
 * counted too.
 */
const mails = async () =>
  (await (await call('GET /mailbox?to=mirelle%40kestova.example')).text()).match(/<h2[^>]*>Nine/g)?.length ?? 0

test('players see an update note while it is published, and get one mail for each version', async () => {
  const note = { version: '9.1.0', title: 'Nine', body: 'Now with *nine*', active: false }
  // Sends the whole note each time, since the route requires all four fields.
  const save = (changes: object) => call('PATCH /api/update-log/manage', staff, { ...note, ...changes })

  await save({})
  expect([await shown(), await mails()]).toEqual(['', 0])
  await save({ active: true })
  await save({ active: true, title: 'Nine, corrected' })
  expect(JSON.parse(await shown())).toEqual({ version: '9.1.0', title: 'Nine, corrected', body: note.body })
  expect(await mails()).toBe(1)
})

test.each([
  ['DESKTOP_MIN_VERSION', '4.0.0', 200],
  ['DESKTOP_MIN_VERSION', '4.0', 400],
  ['PROMO_MESSAGE', '', 200],
  ['SOMETHING', 'else', 400],
])('setting %s to "%s" answers %i', async (key, value, status) => {
  expect((await call('PATCH /api/management/config', staff, { key, value })).status).toBe(status)
})
