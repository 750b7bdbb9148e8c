import { expect, test } from 'vitest'
import { nextTick } from 'vue'
import { createActivityDraft } from './activity-draft.ts'

function draft(fields: object) {
  const made = createActivityDraft()
  made.game.value = { externalGameId: 'game-1', name: 'Saltmere' }
  Object.assign(made.fields, { title: ' Raid ', instructionValue: 'discord.gg/raid', ...fields })
  return made.toRequest(new Date('2030-01-01T10:00:00.500Z'))
}

test('only a private activity asks its questions, and only those that were written', () => {
  const questions = ['Why?', '  ', 'When?'].map((prompt) => ({ id: prompt, prompt }))
  expect(draft({ questions })).not.toHaveProperty('questions')
  expect(draft({ questions, privacy: 'PRIVATE' }).questions).toEqual([{ prompt: 'Why?' }, { prompt: 'When?' }])
})

test('a timed activity ends in UTC, and one that is not never', () => {
  expect(draft({ timed: true, duration: '1w' }).expiresAt).toBe('2030-01-08T10:00:00')
  expect(draft({ duration: '1w' })).not.toHaveProperty('expiresAt')
})

test('a way in that was refused may be typed anew before it is judged again', async () => {
  const made = createActivityDraft()
  expect([made.isAccessFine(), made.problems.value.instruction]).toEqual([false, 'instructionRequired'])
  made.fields.instructionValue = 'd'
  await nextTick()
  expect(made.problems.value.instruction).toBeUndefined()
})
