import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { fakeService } from '../../../test/fakes.ts'
import { useAchievementsDraft } from './achievements-draft.ts'

const LIST = 'GET /api/users/ada/achievements'
const earned = (achievementId: string, showcased = true) => ({
  achievementId,
  achievementCode: achievementId,
  showcased,
})

test('a failure is not “nothing earned”, and what is earned meanwhile joins without being a change', async () => {
  setActivePinia(createPinia())
  const { answers } = fakeService({ [LIST]: 500 })
  const draft = useAchievementsDraft()
  await draft.load('ada')
  expect(draft.state).toBe('error')
  answers[LIST] = [earned('first'), earned('second')]
  await draft.load('ada')
  draft.move('second', -1)
  answers[LIST] = [earned('first'), earned('second'), earned('new')]
  await draft.addNewlyEarned('ada')
  expect([draft.showcased, draft.changeCount()]).toEqual([['second', 'first', 'new'], 1])
  draft.discard()
  expect([draft.showcased, draft.changeCount()]).toEqual([['first', 'second', 'new'], 0])
})
