/*
 * Checks the answers that are given where a service is absent. The presence starts signed out, and
 * `signedIn()` comes between the expectations because the reason depends on it.
 */
import { expect, test } from 'vitest'
import { absentServices } from './absent-services.ts'
import { createAccountPresence } from './sign-in/account-presence.ts'

test('style packs ask for an account first', async () => {
  const account = createAccountPresence(() => false)
  const { stylePacks, overlays } = absentServices({ account })
  expect(await stylePacks.list()).toEqual({ ok: false, reason: 'not-signed-in', packs: [] })
  expect(await overlays.assistantCatchUp()).toEqual([])
  account.signedIn()
  expect(await stylePacks.get('any')).toMatchObject({ ok: false, reason: 'unavailable' })
})
