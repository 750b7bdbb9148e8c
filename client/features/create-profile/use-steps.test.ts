/*
 * Runs the last step of the profile form against faked answers and checks which of two endings
 * follows: the steps report themselves done, or the callback is called. Both cases share one body,
 * as they differ only in what `hasShowcase` returns.
 */
import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { fakeService } from '../../test/fakes.ts'
import { testI18n } from '../../test/i18n.ts'
import { createNewProfile } from './new-profile.ts'
import { type Steps, useSteps } from './use-steps.ts'

test.each([
  ['is shown around once the profile is made', true],
  ['goes on at once, if greeted before or in the middle of something', false],
])('a new player %s', async (_, hasShowcase) => {
  setActivePinia(createPinia())
  fakeService({
    'POST /api/users': { userId: 'player-marrow', displayName: 'Marrow', birthDate: '2001-02-03' },
    'PATCH /api/notifications/preferences': { rows: [] },
  })
  useAuthenticationStore().token = 'token'
  const onDone = vi.fn<() => void>()
  let steps!: Steps
  const setup = () => {
    const profile = createNewProfile('create')
    Object.assign(profile.fields, { displayName: 'Marrow', birthday: '02 / 03 / 2001' })
    // Step 4 is the last one in create mode, so `skip` saves the profile here instead of moving
    // on.
    profile.step = 4
    steps = useSteps(profile, { mode: 'create', hasShowcase: () => hasShowcase, onDone })
    return () => null
  }
  mount({ setup }, { global: { plugins: [testI18n()] } })
  steps.skip()
  // Either ending satisfies the wait, so a wrong one fails at the comparison below and not as a
  // timeout.
  await vi.waitFor(() => expect(steps.isDone || onDone.mock.calls.length > 0).toBe(true))
  expect([steps.isDone, onDone.mock.calls.length]).toEqual(hasShowcase ? [true, 0] : [false, 1])
})
