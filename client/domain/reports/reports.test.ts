/*
 * Checks which outcome the report functions give for each answer of the service, and which route a
 * guest's report takes. Every test starts with a fresh store, sets up the session and the fake
 * service, and then opens the composable. Numbers among the answers stand for HTTP statuses,
 * objects for bodies.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test } from 'vitest'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { fakeBridge, fakeService } from '../../test/fakes.ts'
import { inSetup } from '../../test/in-setup.ts'
import { useSubmitContentReport } from './use-submit-content-report.ts'

const request = { targetType: 'POST', targetId: 'p1', reportReason: 'SPAM', reportDescription: null } as const

beforeEach(() => setActivePinia(createPinia()))

const open = () => inSetup(useSubmitContentReport)

test.each<[answer: number | object, outcome: object]>([
  [{ reportId: 'r1' }, { result: 'created', reportId: 'r1' }],
  [{}, { result: 'created' }],
  [409, { result: 'duplicate' }],
  [403, { result: 'sanctioned' }],
  [429, { result: 'rateLimited' }],
  [404, { result: 'notFound' }],
  [500, { result: 'error' }],
])('a report answered %o', async (answer, outcome) => {
  useAuthenticationStore().token = 'token'
  fakeService({ 'POST /api/content-reports': answer })
  expect(await open().submit(request)).toEqual(outcome)
})

test('guests of the desktop report without an account', async () => {
  // No token is set, so the bridge alone makes this session a guest's.
  fakeBridge()
  const service = fakeService({ 'POST /api/guest/reports': {} })
  await open().submit(request)
  expect(service.calls.map(({ name, token }) => [name, token])).toEqual([['POST /api/guest/reports', null]])
})

// A 404 means the report is already gone, which is as good as withdrawn.
test.each([
  [204, 'withdrawn'],
  [404, 'withdrawn'],
  [409, 'actioned'],
  [500, 'error'],
])('a withdrawal answered %i', async (status, outcome) => {
  useAuthenticationStore().token = 'token'
  fakeService({ 'DELETE /api/content-reports/r1': status })
  expect(await open().withdrawReport('r1')).toBe(outcome)
})
