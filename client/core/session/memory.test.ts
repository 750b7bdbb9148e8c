import { expect, test } from 'vitest'
import { createMemory } from './memory.ts'
import { forgetUser } from './teardown.ts'

test('of very many things the latest are remembered, and every draft, until the player signs out', () => {
  const notes = createMemory('notes', {
    start: () => ({ text: '', isSeen: false }),
    mustStay: ({ text }) => text !== '',
  })
  const draft = notes('draft')
  draft.text = 'Half a thou'
  notes('seen').isSeen = true
  for (let number = 0; number < 2000; number += 1) notes(`${number}`).isSeen = true
  expect([notes('draft'), notes('seen').isSeen, notes('1999').isSeen]).toEqual([draft, false, true])

  forgetUser()
  expect([draft.text, notes('draft').text, notes('1999').isSeen]).toEqual(['', '', false])
})
