/*
 * Checks the rules for picking and arranging clips, which are plain functions that need neither a
 * page nor a service. Small lists with short ids make each expected result readable, and the cases
 * sit on the edges: midnight, full places, positions outside the list and unknown lengths.
 */
import { expect, test } from 'vitest'
import type { CloudClip } from '../../../domain/cloud/index.ts'
import { groupClipsByAge, moveItem, toggleClipSelection, totalDurationSec, uniqueGameNames } from './clip-rules.ts'

/**
 * Has no game, length or recording time unless `facts` add them, which the tests of missing values
 * rely on.
 */
const clip = (cloudClipId: string, facts: Partial<CloudClip> = {}): CloudClip => ({
  cloudClipId,
  clipUrl: '',
  createdAt: '2026-05-02T12:00:00',
  sizeBytes: 1,
  origin: 'DESKTOP_UPLOAD',
  status: 'READY',
  mediaKind: 'VIDEO',
  safetyStatus: 'APPROVED',
  pinned: false,
  ...facts,
})

test('clips are grouped by the day on which they were recorded', () => {
  // Times without a zone are read as local ones, like the current time below, so the midnights
  // hold wherever this runs. 4 May at 0:00 still belongs to this week, a minute earlier doesn't,
  // and "never", which is no date, counts as earlier.
  const recorded = ['2026-05-10T00:00:00', '2026-05-09T23:59:00', '2026-05-04T00:00:00', '2026-05-03T23:59:00', 'never']
  const clips = recorded.map((capturedAt) => clip(capturedAt, { capturedAt }))
  const groups = groupClipsByAge(clips, new Date('2026-05-10T08:00:00'))
  expect(groups.map(({ age, clips: { length } }) => [age, length])).toEqual([
    ['today', 1],
    ['thisWeek', 2],
    ['earlier', 2],
  ])
})

test.each([
  ['a free place takes a clip', ['a'], clip('b'), ['a', 'b']],
  ['a picked clip leaves, also when all places are taken', ['a', 'b', 'c'], clip('b'), ['a', 'c']],
  ['without a place, nothing changes', ['a', 'b', 'c'], clip('d'), ['a', 'b', 'c']],
  ['a posted clip stays out', ['a'], clip('b', { postId: 'post' }), ['a']],
  ['so does a picture', ['a'], clip('b', { mediaKind: 'IMAGE' }), ['a']],
])('%s', (_, picked, chosen, expected) => {
  // There are 3 places, so the rows with three picked clips start full.
  const after = toggleClipSelection(
    picked.map((id) => clip(id)),
    chosen,
    3,
  )
  expect(after.map(({ cloudClipId }) => cloudClipId)).toEqual(expected)
})

test('an item can only be moved to an existing position', () => {
  // Position 2 doesn't exist in a list of two, nor does -1, so both lists stay as they were.
  expect([moveItem(['a', 'b', 'c'], 0, 2), moveItem(['a', 'b'], 1, 2), moveItem(['a', 'b'], 0, -1)]).toEqual([
    ['b', 'c', 'a'],
    ['a', 'b'],
    ['a', 'b'],
  ])
})

test('spellings of a game count once, a clip of no game names none, and a single unknown length hides the total', () => {
  const clips = [
    clip('a', { gameName: 'Rocket League', durationSec: 10 }),
    clip('b', { gameName: 'rocket-league', durationSec: 5 }),
    clip('c', { gameName: 'Kestova' }),
  ]
  // The first spelling is the one that is kept.
  expect(uniqueGameNames(clips)).toEqual(['Rocket League'])
  // The first two make 10 + 5 = 15. The third has no length, so the sum of all is undefined and
  // not a misleading 15.
  expect([totalDurationSec(clips.slice(0, 2)), totalDurationSec(clips)]).toEqual([15, undefined])
})
