/*
 * Follows one theme through a failed creation, its repetition and a second creation, comparing the
 * idempotency keys that the service receives.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { fakeService } from '../../../test/fakes.ts'
import { useSavedThemes } from './saved-themes.ts'

const PATH = '/api/users/ada/profile/saved-themes'

test('a theme whose answer was lost is asked for under the same key, the next one under another', async () => {
  setActivePinia(createPinia())
  const keys: (string | null)[] = []
  let status = 500
  fakeService({
    [`GET ${PATH}`]: [],
    [`POST ${PATH}`]({ headers }) {
      keys.push(new Headers(headers).get('Idempotency-Key'))
      // While `status` is 500 it is the answer; 0 is falsy and lets a theme through. Its id is the
      // number of requests so far, so the two successes get '2' and '3' and neither replaces the
      // other in the list.
      return status || { savedProfileThemeId: String(keys.length), name: 'Night', theme: {} }
    },
  })
  useAuthenticationStore().currentUser = { userId: 'ada', displayName: 'Ada' }
  const saved = useSavedThemes()
  await saved.load()
  await expect(saved.create('ada', 'Night', {})).rejects.toThrow('500')
  status = 0
  await saved.create('ada', 'Night', {})
  await saved.create('ada', 'Night', {})
  expect([keys[0] === keys[1], keys[1] === keys[2], saved.themes.length]).toEqual([true, false, 2])
})
