/*
 * Checks what follows when the answers to a creation are lost and the draft is changed before the
 * next try: which requests are sent, and how many idempotency keys they use.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { fakeService } from '../../../test/fakes.ts'
import { createActivityDraft } from './activity-draft.ts'
import { makeActivity } from './make-activity.ts'

const CREATE = 'POST /api/activities'
const made = {
  id: 'raid',
  host: { userId: 'host', displayName: 'Ann' },
  desiredMemberCount: 5,
  joinedCount: 1,
  members: [],
  questions: [],
}

beforeEach(() => setActivePinia(createPinia()))

// A title can be changed later, so the activity is patched and one key is enough. Privacy can't,
// so the activity is deleted and created again with a second key.
test.each([
  ['its title', { title: 'Raid at nine' }, [CREATE, 'PATCH /api/activities/raid'], 1],
  ['what it is', { privacy: 'PRIVATE' }, [CREATE, 'DELETE /api/activities/raid', CREATE], 2],
])('two lost answers and a change of %s still create only one activity', async (what, change, asked, keyCount) => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  let answer: number | object = 504
  const keys = new Set<string | null>()
  const service = fakeService({
    [CREATE]({ headers }) {
      keys.add(new Headers(headers).get('idempotency-key'))
      return answer
    },
    'PATCH /api/activities/raid': made,
    'DELETE /api/activities/raid': {},
  })
  const draft = createActivityDraft()
  draft.fields.title = 'Raid'
  // The name of the case serves as the draft's id, which keeps the attempts of the two cases
  // apart.
  const make = () => makeActivity(what, draft.toRequest(new Date()))
  await expect(make()).rejects.toThrow('504')
  const before = service.calls.length

  Object.assign(draft.fields, change)
  answer = made
  expect((await make()).id).toBe('raid')
  expect([service.calls.slice(before).map(({ name }) => name), keys.size]).toEqual([asked, keyCount])
})
