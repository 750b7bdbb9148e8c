/*
 * Checks the figures of the management API against a running test service. Where an action should
 * change a figure, it is read before and after, so the tests don't depend on how much sample data
 * there is. All tests share one service and the staff sessions opened at the start, so what one
 * test does is still there for the next.
 */
import { beforeAll, expect, test } from 'vitest'
import { signInAs, type Session } from '../sign-in-as.ts'
import { runTestService } from '../test-service.ts'

let staff: Record<'admin' | 'media' | 'readStats', Session>

const service = runTestService({ newAccountsHaveProfile: true })
const { as } = service

beforeAll(async () => {
  staff = { admin: await as('kestrel'), media: await as('adalarke'), readStats: await as('nilscounts') }
})

/**
 * Reads as the staff member with the statistics role. The type argument is only asserted, so a
 * wrong shape shows up in the expectations and not here.
 */
const read = async <Answer>(path: string) =>
  (await service.call(`GET /api/management${path}`, staff.readStats)).json() as Promise<Answer>

const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0)

interface Growth {
  points: { totalUsers: number; newUsers: number }[]
  providers: { signups: number }[]
}

test('growth shows the number of players, and counts each newcomer once', async () => {
  const before = await read<Growth>('/analytics/user-growth?days=90')
  await signInAs(service.url, 'new')
  const { points, providers } = await read<Growth>('/analytics/user-growth?days=90')
  const { engagement } = await read<{ engagement: { totalRegisteredUsers: number } }>('/analytics')
  const [first, last] = [points[0]!, points.at(-1)!]
  const newcomers = sum(points.map(({ newUsers }) => newUsers))
  expect(newcomers).toBe(sum(before.points.map(({ newUsers }) => newUsers)) + 1)
  // The first total already includes that day's newcomers, so they are added back. With totals of
  // 10, 12 and 15 and 2, 2 and 3 newcomers, 15 - 10 + 2 = 7 matches the sum.
  expect(newcomers).toBe(last.totalUsers - first.totalUsers + first.newUsers)
  expect(newcomers).toBe(sum(providers.map(({ signups }) => signups)))
  expect(engagement.totalRegisteredUsers).toBe(last.totalUsers)
})

/**
 * The days run from oldest to newest, so the last value is today's.
 */
const followsToday = async () => {
  const { features } = await read<{ features: { feature: string; signedIn: number[] }[] }>(
    '/analytics/feature-usage?days=7',
  )
  return features.find(({ feature }) => feature === 'FOLLOWS')?.signedIn.at(-1) ?? NaN
}

test("what a player does today appears in the feature's usage, but not what staff do", async () => {
  const before = await followsToday()
  const follow = (session: Session) => service.call('POST /api/follows/player-halvard', session)
  // The request must succeed, or an unchanged figure would prove nothing about staff being left
  // out.
  expect((await follow(staff.admin)).ok).toBe(true)
  expect(await followsToday()).toBe(before)
  expect((await follow(await service.as('sefa'))).ok).toBe(true)
  expect(await followsToday()).toBe(before + 1)
})

test("all staff see the figures, and only admins the platform's raw data", async () => {
  // The order matters: each list of statuses below gives the answers for admin, media, statistics
  // and an ordinary player.
  const everybody = [staff.admin, staff.media, staff.readStats, await service.as('mirelle')]
  const statuses = (path: string) =>
    Promise.all(everybody.map(async (session) => (await service.call(`GET /api/management${path}`, session)).status))
  expect(await statuses('/analytics/engagement-headline')).toEqual([200, 200, 200, 403])
  expect(await statuses('/overwolf-stats/dashboard?days=90')).toEqual([200, 200, 200, 403])
  expect(await statuses('/overwolf-stats')).toEqual([200, 403, 403, 403])
  // Encoding turns the slash into %2F, so the name stays a single segment of the path.
  expect(await statuses(`/overwolf-stats/${encodeURIComponent('revenue/places')}`)).toEqual([200, 403, 403, 403])
})
