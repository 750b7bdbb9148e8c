/*
 * Steps one shared access flag through granted, unreachable, empty and overtaken answers. The flag
 * outlives each check, so every step starts from what the one before left and their order matters.
 */
import { expect, test } from 'vitest'
import { fakeService } from '../../test/fakes.ts'
import { resolveMgmtAccess, useManagementAccess } from './management-access.ts'

test('only the newest check decides, and an unreachable service takes nothing away', async () => {
  const { answers } = fakeService({ 'GET /api/management': { role: 'media' } })
  const { hasManagementAccess, recheck } = useManagementAccess()
  await recheck(true)
  expect(hasManagementAccess.value).toBe(true)
  answers['GET /api/management'] = 503
  await recheck(true)
  expect([hasManagementAccess.value, await resolveMgmtAccess()]).toEqual([true, { status: 'unavailable' }])

  answers['GET /api/management'] = 204
  await recheck(true)
  expect(hasManagementAccess.value, 'no part in it').toBe(false)

  answers['GET /api/management'] = { role: 'media' }
  // Not awaited: the sign-out check takes a higher number meanwhile, so this granted answer
  // arrives outdated.
  const late = recheck(true)
  await recheck(false)
  await late
  expect(hasManagementAccess.value).toBe(false)
})
