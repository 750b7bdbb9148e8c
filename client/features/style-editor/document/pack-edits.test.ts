/*
 * Tests the edits of a template's elements, sounds and rules, and the conversion of a rule from
 * one kind of timing to another. `packWith` builds a small template from short rule descriptions,
 * and `rulesOf` reduces the result to the same form, so that membership and order can be compared
 * at a glance. The edits change the template in place, so later steps of a test start from the
 * result of earlier ones.
 */
import { expect, test } from 'vitest'
import { type StylePack, triggerSchema, validateStylePack } from '../../../../shared/style-packs/pack.ts'
import {
  addElement,
  addImageElement,
  addSound,
  duplicateElement,
  elementRoundness,
  moveElement,
  newPackDocument,
  removePiece,
  soleTriggerCount,
  sweepWholeClipTrigger,
  takeOffWholeClip,
  toggleTriggerMember,
} from './pack-edits.ts'
import { retimeTrigger, type TimingKind } from './rule-edits.ts'

/** A template with two elements and a sound. Each rule is given as its condition and its ids. */
function packWith(...rules: (readonly [on: object, ...ids: string[]])[]): StylePack {
  const pack = newPackDocument('A')
  addElement(pack, 'star', 'Star')
  // The ids come from the type, not from the name: this element is "text" in the rules, and the
  // sound below is "sound".
  addElement(pack, 'text', 'Title')
  addSound(pack, { kestovaSound: 'hit' }, 'Hit')
  pack.triggers = rules.map(([on, ...elementIds]) => triggerSchema.parse({ on, elementIds }))
  return pack
}
/**
 * Keeps only the name of the condition, so `{ moment: 'kill' }` becomes "moment".
 */
const rulesOf = ({ triggers }: StylePack) => triggers.map(({ on, elementIds }) => [Object.keys(on)[0], ...elementIds])
const whole = { wholeClip: true }
const kill = { moment: 'kill' }

test('an element that is always visible is in a single rule', () => {
  const pack = packWith([whole, 'star'], [kill, 'text'], [kill, 'sound'])
  toggleTriggerMember(pack, 0, 'text')
  // Unlike the text, whose own rule disappears when it joins the whole clip, a sound also stays in
  // its other rule.
  toggleTriggerMember(pack, 0, 'sound')
  expect(rulesOf(pack)).toEqual([
    ['wholeClip', 'star', 'text', 'sound'],
    ['moment', 'sound'],
  ])
  // 99 is past the end, which puts the star last among the elements, but still before the sound.
  moveElement(pack, 'star', 99)
  expect(rulesOf(pack)[0]).toEqual(['wholeClip', 'text', 'star', 'sound'])
  // The star isn't left without a rule: it gets a moment rule of its own.
  takeOffWholeClip(pack, 'star')
  expect(rulesOf(pack)).toEqual([
    ['wholeClip', 'text', 'sound'],
    ['moment', 'sound'],
    ['moment', 'star'],
  ])
  // Now two rules cover the whole clip, until the sweep moves the members of the one at index 2
  // into the first.
  pack.triggers[2] = retimeTrigger(pack.triggers[2]!, 'wholeClip')
  sweepWholeClipTrigger(pack, 2)
  expect(rulesOf(pack)[0]).toEqual(['wholeClip', 'text', 'star', 'sound'])
})

test('an element that moves to the front is also drawn over the others of its rule', () => {
  const pack = packWith([kill, 'star', 'text', 'sound'])
  moveElement(pack, 'star', 1)
  expect(rulesOf(pack)).toEqual([['moment', 'text', 'star', 'sound']])
})

test('an element that joins a rule is drawn where it stands in the layers', () => {
  const pack = packWith([kill, 'text', 'sound'])
  toggleTriggerMember(pack, 0, 'star')
  expect(rulesOf(pack)).toEqual([['moment', 'star', 'text', 'sound']])
})

test('removing an element also removes the rules that only had this one', () => {
  const pack = packWith([kill, 'star'], [kill, 'star', 'sound'], [kill, 'text'])
  pack.triggers[1]!.durationSec = 2
  // The star is alone only in the first rule. The second survives with its sound, but loses its
  // duration.
  expect(soleTriggerCount(pack, 'star')).toBe(1)
  expect(removePiece(pack, 'star')).toBe(1)
  expect(pack.triggers[0]).toMatchObject({ elementIds: ['sound'] })
  expect(pack.triggers[0]).not.toHaveProperty('durationSec')
  expect(validateStylePack(pack).elements).toHaveLength(1)
})

test('copies get their own ids, and are shown together with the original', () => {
  const pack = packWith([kill, 'star', 'text'])
  expect(duplicateElement(pack, 'star', 'Star copy')?.id).toBe('star-2')
  expect(rulesOf(pack)).toEqual([['moment', 'star', 'star-2', 'text']])
  expect(addImageElement(pack, '0f8fad5b-d9cb-469f-a165-70867728950e', 'Image').id).toBe('image')
})

test('a seventeenth sound is refused', () => {
  const pack = packWith()
  // `packWith` has already added one sound, so 15 of these 16 calls succeed, with "sound-16" as
  // the last id, and the final call is refused.
  const added = Array.from({ length: 16 }, () => addSound(pack, { kestovaSound: 'hit' }, 'Hit')?.id)
  expect([added.at(-2), added.at(-1), pack.sounds.length]).toEqual(['sound-16', undefined, 16])
})

// The shares fit a clip of 30 seconds: 6 / 30 is 0.2, while 45 is capped at 1 and a start at 40 at
// 0.99. Changing to a moment keeps a duration of 4 seconds but drops one of 40.
test.each<[object, TimingKind, object]>([
  [{ on: { lastSec: 6 } }, 'lastPct', { on: { lastPct: 0.2 } }],
  [{ on: { lastSec: 45 } }, 'lastPct', { on: { lastPct: 1 } }],
  [{ on: { fromStartSec: 40 } }, 'fromStartPct', { on: { fromStartPct: 0.99 } }],
  [{ on: kill, durationSec: 2 }, 'firstSec', { on: { firstSec: 3 } }],
  [{ on: { fromStartSec: 0 }, durationSec: 40 }, 'moment', { on: kill }],
  [{ on: { fromStartSec: 0 }, durationSec: 4 }, 'moment', { on: kill, durationSec: 4 }],
  [{ on: { fromStartSec: 3 }, durationPct: 0.5 }, 'lastSec', { on: { lastSec: 5 }, durationPct: 0.5 }],
])('%o at the kind %s', (rule, kind, retimed) => {
  // The row is spread last, so it only has to name the fields that matter to it.
  const trigger = { elementIds: ['star'], leadSec: 0, ...rule } as StylePack['triggers'][number]
  expect(retimeTrigger(trigger, kind)).toEqual({ elementIds: ['star'], leadSec: 0, ...retimed })
})

test('the rounding of corners, stored in units, is shown as a share', () => {
  const pack = packWith()
  // The shorter side is 100, so corners can be rounded by at most 50 units, and 25 of them are a
  // share of 0.5.
  const square = { ...addElement(pack, 'square', 'Square'), sizeUnits: 200, heightUnits: 100, cornerRadiusUnits: 25 }
  expect(elementRoundness(square as StylePack['elements'][number])).toBe(0.5)
})
