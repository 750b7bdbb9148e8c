import { expect, test } from 'vitest'
import { writeServiceTime } from '../../../../shared/service-time.ts'
import type { Activity } from '../../../domain/activities/activity.ts'
import { editActivity, localTimeOf } from './edited-activity.ts'

const tomorrow = writeServiceTime(new Date(Date.now() + 86_400_000)).replace(/\d\d$/, '00')
const stored = {
  title: 'Night shift',
  description: null,
  desiredMemberCount: 4,
  joinInstructionType: 'DISCORD',
  joinInstructionValue: 'https://discord.gg/fire',
  timed: true,
  expiresAt: tomorrow,
  showHostStream: false,
  queueEnabled: true,
} as Partial<Activity> as Activity

test('only fields that the host has changed are sent', () => {
  const edited = editActivity(stored, () => 3)
  expect(edited.changes()).toEqual({})
  edited.fields.title = ' Day shift '
  expect(edited.changes()).toEqual({ title: 'Day shift' })
  edited.fields.instructionValue = ''
  expect(edited.changes()).toEqual({ title: 'Day shift' })
  edited.fields.instructionType = 'URL'
  edited.fields.instructionValue = 'https://play.test'
  expect(edited.changes()).toMatchObject({ joinInstructionType: 'URL', joinInstructionValue: 'https://play.test' })
})

test('a stored time stays the same when it is shown in its field', () =>
  expect(writeServiceTime(new Date(localTimeOf(tomorrow)))).toBe(tomorrow))

test.each([
  ['title', { title: ' ' }],
  ['capacity', { capacity: 2 }],
  ['instructionValue', { instructionValue: 'my house' }],
  ['expiry', { expiry: '' }],
  ['expiry', { expiry: '2020-01-01T10:00' }],
] as const)('a wrong %s holds it back', (name, change) => {
  const edited = editActivity(stored, () => 3)
  Object.assign(edited.fields, change)
  expect(edited.changes()).toBeUndefined()
  expect(edited.problems[name]).toBeDefined()
})

test('the error of a field goes while the host corrects it', () => {
  const edited = editActivity(stored, () => 3)
  Object.assign(edited.fields, { title: ' ', instructionValue: 'my house' })
  edited.changes()
  edited.fields.instructionValue = 'd'
  expect([edited.problems.title, edited.problems.instructionValue]).toEqual([expect.any(String), undefined])
})
