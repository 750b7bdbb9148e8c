/*
 * Checks the arithmetic between rules and timeline bars in both directions: which bars a rule
 * yields and how far their ends may go, then which field changes a drag produces. Rules pass
 * through the real schema, so its defaults take part in the results.
 */
import { expect, test } from 'vitest'
import { type PackTrigger, triggerSchema } from '../../../../shared/style-packs/pack.ts'
import { edgeLimits, ruleSpans, spanEditChanges } from './rule-spans.ts'

const rule = (fields: object): PackTrigger => triggerSchema.parse({ elementIds: ['a'], ...fields })
const span = (startSec: number, endSec: number) => ({ startSec, endSec })

test('a rule for a moment has a bar for each such moment, and none without any', () => {
  const onKill = rule({ on: { moment: 'kill' } })
  expect(ruleSpans(onKill, 20)).toEqual([])
  const [bar] = ruleSpans(onKill, 20, [
    { atSec: 4, category: 'kill' },
    { atSec: 5, category: 'goal' },
  ])
  // The goal at 5 is filtered out. The kill at 4 gets 2.5 seconds, as its rule sets no duration.
  expect(bar).toMatchObject({ startSec: 4, endSec: 6.5, movable: false, momentAtSec: 4 })
  // The end may go from 4 + 0.2 to 4 + 30, since the clip of 60 seconds is longer than that.
  expect(bar && edgeLimits(bar, 60).end).toEqual({ min: 4.2, max: 34 })
  expect(ruleSpans(rule({ on: { lastSec: 60 } }), 20)).toMatchObject([{ startSec: 0, endSec: 20, movable: true }])
})

test.each([
  [
    { on: { fromStartSec: 5 }, durationSec: 5 },
    'start',
    span(6, 10),
    [
      ['on', { fromStartSec: 6 }],
      ['durationSec', 4],
    ],
  ],
  [{ on: { fromStartSec: 5 }, durationSec: 5 }, 'move', span(6, 11), [['on', { fromStartSec: 6 }]]],
  [{ on: { fromStartPct: 0.25 } }, 'move', span(30, 32), [['on', { fromStartPct: 0.99 }]]],
  [{ on: { lastSec: 15 } }, 'start', span(6, 20), [['on', { lastSec: 14 }]]],
  [{ on: { firstSec: 3 } }, 'end', span(0, 0.1), [['on', { firstSec: 0.2 }]]],
  [{ on: { moment: 'kill' } }, 'end', span(5, 99), [['durationSec', 30]]],
  [{ on: { moment: 'kill' } }, 'move', span(6, 9), []],
  [{ on: { wholeClip: true } }, 'end', span(0, 5), []],
] as const)('%o dragged by its %s', (fields, edge, after, changes) => {
  // Each case drags a bar of 5 to 10 in a clip of 20 seconds. Moved to 30, a start of 0.25 would
  // become 0.25 + 25 / 20 = 1.5, so it stops at 0.99.
  expect(spanEditChanges(rule(fields), span(5, 10), after, edge, 20)).toEqual(changes)
})
