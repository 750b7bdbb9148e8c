/*
 * Checks what a draft sends to the service, and when it shows a problem with the way to join. The
 * first two tests fill a draft through one helper and look at the request it makes for a fixed
 * moment.
 */
import { expect, test } from 'vitest'
import { nextTick } from 'vue'
import { createActivityDraft } from './activity-draft.ts'

function draft(fields: object) {
  const made = createActivityDraft()
  made.game.value = { externalGameId: 'game-1', name: 'Saltmere' }
  Object.assign(made.fields, { title: ' Raid ', instructionValue: 'discord.gg/raid', ...fields })
  return made.toRequest(new Date('2030-01-01T10:00:00.500Z'))
}

test('only private activities have questions, without the empty ones', () => {
  const questions = ['Why?', '  ', 'When?'].map((prompt) => ({ id: prompt, prompt }))
  expect(draft({ questions })).not.toHaveProperty('questions')
  expect(draft({ questions, privacy: 'PRIVATE' }).questions).toEqual([{ prompt: 'Why?' }, { prompt: 'When?' }])
})

test('an activity with an end has it in UTC, and one without has none', () => {
  // One week is 168 hours, which leads from 1 January to 8 January at the same time of day,
  // written without the half second.
  expect(draft({ timed: true, duration: '1w' }).expiresAt).toBe('2030-01-08T10:00:00')
  expect(draft({ duration: '1w' })).not.toHaveProperty('expiresAt')
})

test('an invalid way to join can be corrected before it is checked again', async () => {
  const made = createActivityDraft()
  expect([made.isAccessFine(), made.problems.value.instruction]).toEqual([false, 'instructionRequired'])
  made.fields.instructionValue = 'd'
  // The problem is hidden by a watcher, which runs after the assignment and before this tick is
  // over.
  await nextTick()
  expect(made.problems.value.instruction).toBeUndefined()
})
