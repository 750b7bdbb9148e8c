import { expect, test } from 'vitest'
import type { Activity } from '../../../domain/activities/activity.ts'
import { wayInto } from './way-in.ts'

const open = { status: 'OPEN', privacy: 'PUBLIC', desiredMemberCount: 4, joinedCount: 3, queueEnabled: true }

test.each([
  [{}, 'join', undefined],
  [{ joinedCount: 4 }, 'joinQueue', undefined],
  [{ queuedCount: 1 }, 'joinQueue', undefined],
  [{ queuedCount: 1, queueEnabled: false }, 'join', undefined],
  [{ joinedCount: 4, queueEnabled: false }, 'joinQueue', 'full'],
  [{ viewerStatus: 'REJECTED', viewerRejection: 'REPLACED' }, 'join', 'replaced'],
  [{ activityType: 'TOURNAMENT', hasBegun: true }, 'join', 'begun'],
] as const)('into an activity with %j leads %s, or nothing: %s', (changes, action, refusal) => {
  expect(wayInto({ ...open, queuedCount: 0, ...changes } as Activity, true)).toMatchObject({
    action,
    ...(refusal && { refusal }),
  })
})
