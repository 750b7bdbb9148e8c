import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test } from 'vitest'
import { watch } from 'vue'
import type { CurrentUser } from '../../core/session/account.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { fakeService } from '../../test/fakes.ts'
import { inSetup } from '../../test/in-setup.ts'
import { useOwnSetting } from './own-setting.ts'

const CHANGE = 'PATCH /api/users/okto'
const WORDS = { saved: 'follows.settings.saved', failed: 'follows.settings.failed' }

let stored: CurrentUser
const keep = ({ body }: RequestInit) => (stored = { ...stored, ...(JSON.parse(String(body)) as Partial<CurrentUser>) })

function openSetting() {
  const service = fakeService({ [CHANGE]: keep, 'GET /api/users/authorized': () => stored })
  const session = useAuthenticationStore()
  session.token = 'token'
  session.setCurrentUser(stored)
  const setting = inSetup(() => useOwnSetting('hideFollowerCount', false, WORDS))
  return { ...service, session, setting }
}

beforeEach(() => {
  setActivePinia(createPinia())
  stored = { userId: 'okto', displayName: 'okto', birthDate: '2000-01-01' } as CurrentUser
})

test('a switch that is pressed quickly shows the last press, whatever is still on its way', async () => {
  const { setting } = openSetting()
  const shown: boolean[] = []
  watch(
    () => setting.value,
    (value) => shown.push(value),
    { flush: 'sync' },
  )
  await Promise.all([true, false, true].map(setting.change))
  expect([shown, stored.hideFollowerCount]).toEqual([[true, false, true], true])
})

test.each([
  ['is refused', () => 500, false],
  ['is lost before the service', () => 504, false],
  ['is done, but its answer is lost', (request: RequestInit) => (keep(request), 504), true],
])('a change that %s shows and says what is stored', async (_what, answer, isSaved) => {
  const { answers, setting } = openSetting()
  answers[CHANGE] = answer
  expect(await setting.change(true)).toBe(isSaved)
  expect(setting.value).toBe(isSaved)
})

test('what waits for its turn when the player signs out is not done to the next one', async () => {
  const { setting, session, calls } = openSetting()
  const changes = [true, false].map(setting.change)
  session.clearStore()
  session.token = 'next'
  session.setCurrentUser({ ...stored, userId: 'juno' })
  expect(await Promise.all(changes)).not.toContain(true)
  expect(calls.filter(({ name }) => name.startsWith('PATCH') && name !== CHANGE)).toEqual([])
})
