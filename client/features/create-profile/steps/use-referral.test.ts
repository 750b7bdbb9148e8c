/*
 * Checks that a stored referral code is locked when it came from a link, but not when it was
 * typed.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { ref } from 'vue'
import { storeReferralCode } from '../../../core/analytics/referral.ts'
import { fakeService } from '../../../test/fakes.ts'
import { inSetup } from '../../../test/in-setup.ts'
import { useReferral } from './use-referral.ts'

test('a typed code can still be changed after saving has failed, but not one from a link', async () => {
  setActivePinia(createPinia())
  fakeService({ 'GET /api/signup-codes/lookup?code=MIRELLE': { code: 'MIRELLE', holderDisplayName: 'mirelle' } })
  // Both passes write to the same storage, so each `useReferral` has to read its code before the
  // next pass replaces it.
  const [typed, linked] = [true, false].map((isTyped) => {
    storeReferralCode('MIRELLE', { isTyped })
    return inSetup(() => useReferral(ref('')))
  })
  await vi.waitFor(() => expect([typed?.isResolving, linked?.isResolving]).toEqual([false, false]))
  expect([typed?.locked, linked?.locked?.code]).toEqual([undefined, 'MIRELLE'])
})
