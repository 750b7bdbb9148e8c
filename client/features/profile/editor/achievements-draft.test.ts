/*
 * Takes the showcase draft through edits, newly earned achievements, discarding and two saves,
 * then compares the lists of ids that were sent.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { fakeService } from '../../../test/fakes.ts'
import { useAchievementsDraft } from './achievements-draft.ts'

const LIST = 'GET /api/users/ada/achievements'
const SHOWCASE = 'PATCH /api/users/ada/achievements/showcase'
/**
 * Without a sortOrder all rank equally, and the stable sort keeps the order given.
 */
const earned = (achievementId: string, showcased = true) => ({
  achievementId,
  achievementCode: achievementId,
  title: achievementId,
  description: '',
  earnedAt: '',
  showcased,
})

test('an achievement earned meanwhile is added without counting as a change, and saving keeps it', async () => {
  setActivePinia(createPinia())
  // The list fails at first, so the first save sends the draft as it is.
  const { answers, calls } = fakeService({ [LIST]: 500, [SHOWCASE]: {} })
  const draft = useAchievementsDraft()
  draft.follow([earned('first'), earned('second')])
  draft.move('second', -1)
  draft.follow([earned('first'), earned('second'), earned('new')])
  // 'new' joins both the saved and the edited list, so only the move counts.
  expect([draft.showcased, draft.changeCount()]).toEqual([['second', 'first', 'new'], 1])
  draft.discard()
  expect([draft.showcased, draft.changeCount()]).toEqual([['first', 'second', 'new'], 0])

  draft.toggle('first')
  await draft.save('ada')
  answers[LIST] = [earned('second'), earned('first', false), earned('newest')]
  // Leaves ['second']. Saving then reads the list and appends the unknown 'newest', while 'first'
  // is already known and stays hidden.
  draft.toggle('new')
  await draft.save('ada')
  const sent = calls.flatMap(({ name, body }) => (name === SHOWCASE ? [JSON.parse(String(body)).achievementIds] : []))
  expect(sent).toEqual([
    ['second', 'new'],
    ['second', 'newest'],
  ])
})
