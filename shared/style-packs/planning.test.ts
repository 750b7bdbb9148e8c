/*
 * Checks how a template is laid over one clip, from moments and rules to overlays, sounds and
 * reasons for skipping, and the helpers for labels, tokens and timing beneath that. Many tests go
 * through `plan`, which validates a small pack and plans it over a clip of 30 seconds at 60 frames
 * a second. `spans` and `reasons` then reduce the result to times or to what was left out. The
 * last tests call the helpers directly, without a pack.
 */
import { expect, test } from 'vitest'
import { fillTextTemplate, momentLabel, type PackMoment, textTokenValues } from './moment-texts.ts'
import { validateStylePack } from './pack.ts'
import { planPackOverlays, type PlannedClip } from './planning.ts'
import { sceneElementSchema } from './render-request.ts'
import { cameraIntervals, defaultClipBox, triggerMatchesMoment } from './timing.ts'

const text = (id: string, content: string, more: object = {}) => ({
  id,
  name: id,
  type: 'text',
  text: { content, ...more },
})
/**
 * Goes through validation because the planner reads fields such as `leadSec` and `maxOverlays`,
 * which most tests leave out.
 */
const packOf = (fields: object) => validateStylePack({ id: 'a', name: 'A', schemaVersion: 2, ...fields })
const frame = { width: 1920, height: 1080, fps: 60 }
/**
 * `sounds` pairs the key of a sound with its seconds; without it no sound has a known length.
 */
const plan = (
  fields: object,
  moments: PackMoment[],
  clip: Partial<PlannedClip> = {},
  sounds: [string, number][] = [],
) => planPackOverlays(moments, packOf(fields), { durationSec: 30, ...clip }, frame, new Map(sounds))
/**
 * Pairs of start and end, so that pieces that touch can be seen at a glance.
 */
const spans = ({ overlays }: ReturnType<typeof plan>) =>
  overlays.map(({ startSec, durationSec }) => [startSec, startSec + durationSec])
const reasons = ({ skipped }: ReturnType<typeof plan>) => skipped.map(({ reason }) => reason)

const shout = {
  elements: [text('shout', '{label}')],
  triggers: [{ on: { moment: 'multikill' }, elementIds: ['shout'] }],
}
/**
 * Fires by the clip's own clock, so these tests need no moments.
 */
const always = (content: string, more?: object) => ({
  elements: [text('always', content, more)],
  triggers: [{ on: { wholeClip: true }, elementIds: ['always'] }],
})

test('a moment is named on the clip, begins before it when asked, and holds for a while', () => {
  const triple: PackMoment = { atSec: 10, category: 'multikill', context: { killCount: 3 } }
  const drawn = plan(shout, [triple])
  expect(spans(drawn)).toEqual([[10, 12.5]])
  expect(drawn.overlays[0]?.elements[0]).toMatchObject({
    text: { content: 'TRIPLE KILL' },
    fromSec: 0,
    durationSec: 2.5,
  })
  // 0.5 - 2 would start before the clip, so the start becomes 0; the hold keeps its full 2.5
  // seconds.
  const early = { ...shout, triggers: [{ ...shout.triggers[0], leadSec: -2 }] }
  expect(spans(plan(early, [{ ...triple, atSec: 0.5 }]))).toEqual([[0, 2.5]])
  // 29 + 2.5 would be 31.5, so the hold ends with the clip at 30.
  expect(spans(plan(shout, [{ ...triple, atSec: 29 }]))).toEqual([[29, 30]])
})

test('a text that long names have made longer than any template may write it is rendered all the same', () => {
  // The template has 196 characters, and each of its 28 tokens grows from 6 to 17.
  const { overlays } = plan(always('{game} '.repeat(28)), [], { gameName: 'Super Mega Racing' })
  const [element] = overlays[0]?.elements ?? []
  // A refused element gives no `data`, so this fails both when the schema rejects it and when it
  // changes or drops a field.
  expect(sceneElementSchema.safeParse(element).data).toEqual(element)
})

test('a long hold is rendered in pieces that come once and go once, as many as there is room for', () => {
  // 300 seconds are 18,000 frames, cut into pieces of at most 7,200: two full ones and one of
  // 3,600.
  const whole = plan(always('GG'), [], { durationSec: 300 })
  const motions = (drawn: typeof whole) => drawn.overlays.map(({ elements: [each] }) => [each?.enter, each?.exit])
  expect(spans(whole)).toEqual([
    [0, 120],
    [120, 240],
    [240, 300],
  ])
  expect(motions(whole)).toEqual([
    ['fade', 'none'],
    ['none', 'none'],
    ['none', 'fade'],
  ])
  // The exit belongs to the last piece that is kept, not the last one cut, so the second piece
  // fades out here.
  const cut = plan({ ...always('GG'), maxOverlays: 2 }, [], { durationSec: 300 })
  expect(motions(cut)).toEqual([
    ['fade', 'none'],
    ['none', 'fade'],
  ])
  expect(reasons(cut)).toEqual(['over-budget'])
})

test('the best moments take the room there is', () => {
  const fields = {
    ...shout,
    maxOverlays: 1,
    triggers: [...shout.triggers, { on: { moment: 'kill' }, elementIds: ['shout'] }],
  }
  // The multikill comes later but ranks above the kill, so it gets the only place.
  const drawn = plan(fields, [
    { atSec: 1, category: 'kill' },
    { atSec: 5, category: 'multikill' },
    { atSec: 6, category: 'goal' },
  ])
  // The index is the place among the moments as given, not their rank.
  expect(drawn.overlays.map(({ momentIndex }) => momentIndex)).toEqual([1])
  // Skips are sorted by that index: the kill's comes first although the goal's was noted before
  // any overlay was planned.
  expect(reasons(drawn)).toEqual(['over-budget', 'no-trigger'])
})

// Texts of a clock rule stand alone, so the other one stays; a moment shows all of its texts or
// nothing.
test.each([
  [{ wholeClip: true }, ['name']],
  [{ moment: 'kill' }, []],
])('a text without a value is left out on %o, and leaves %o', (on, ids) => {
  const elements = [text('game', '{game}'), text('name', 'by {handle}')]
  const fields = { elements, triggers: [{ on, elementIds: ['game', 'name'] }] }
  const drawn = plan(fields, [{ atSec: 1, category: 'kill' }], { handle: 'Mika' })
  expect(drawn.overlays.flatMap((overlay) => overlay.elements.map(({ id }) => id))).toEqual(ids)
  expect(reasons(drawn)).toContain('missing-context')
})

test('texts that lack something are left out, and so are lines that the player left empty', () => {
  expect(reasons(plan(always('{count}'), []))).toEqual(['missing-context'])
  expect(plan(always('by {handle}'), [], { handle: 'Mika' }).overlays).toHaveLength(1)
  const own = always('Your line', { perVideo: true })
  // Without an argument the clip has no `perVideoText` at all, which differs from an empty record:
  // only the former shows the example.
  const contentOf = (perVideoText?: Record<string, string>) => {
    const drawn = plan(own, [], perVideoText && { perVideoText })
    // A line left empty is the player's choice and is not reported as missing.
    expect(drawn.skipped).toEqual([])
    const element = drawn.overlays[0]?.elements[0]
    return element && 'text' in element ? element.text.content : undefined
  }
  expect([contentOf(), contentOf({ always: ' Mine ' }), contentOf({ always: ' ' }), contentOf({})]).toEqual([
    'Your line',
    'Mine',
    undefined,
    undefined,
  ])
})

test('sounds keep to the moment, the clip’s end and the length of their file', () => {
  // A moment's sound follows its own offset and ignores the rule's lead: 10 - 1 = 9, not 12 or 13.
  const fields = {
    sounds: [{ id: 'hit', name: 'Hit', sound: { kestovaSound: 'hit' }, offsetSec: -1, volume: 0.5 }],
    triggers: [{ on: { moment: 'kill' }, elementIds: ['hit'], leadSec: 3 }],
  }
  const kill: PackMoment[] = [{ atSec: 10, category: 'kill' }]
  // The file's 45 seconds are cut to the 21 left after second 9, which is also below the limit of
  // 30 for one sound.
  const hit: [string, number][] = [['kestova:hit', 45]]
  expect(plan(fields, kill, {}, hit)).toMatchObject({
    overlays: [],
    skipped: [],
    sounds: [{ startSec: 9, playedSec: 21, gain: 0.5 }],
  })
  // A sound without a known length counts as 0 seconds long.
  expect(reasons(plan(fields, kill))).toEqual(['sound-unavailable'])
  expect(reasons(plan(fields, kill, { muted: true }, hit))).toEqual(['muted-clip'])
})

test.each([
  [{ category: 'multikill', context: { killCount: 7 } }, 'MULTIKILL'],
  [{ category: 'clutch', context: { opponents: 3 } }, '1v3'],
  [{ category: 'kill', label: ' Nice ' }, 'Nice'],
  [{ category: 'custom' }, undefined],
] as const)('%o reads %s', (moment, label) => {
  expect(momentLabel({ atSec: 0, ...moment })).toBe(label)
})

test('text that looks like a token of its own is written as it stands', () => {
  // `$&` and `$1` have a meaning in replacement strings, and `{label}` would be filled by a second
  // pass; neither may happen to a player's name.
  const values = textTokenValues({ handle: '{label} $& $1' })
  expect(fillTextTemplate('by {handle}', values)).toBe('by {label} $& $1')
})

// In turn: a label that is another name for a game's moment, a marker compared without case and
// punctuation, a marker without a label to match, a custom rule on a game's moment, and a clock
// rule, which no moment fires.
test.each([
  [{ moment: 'boss' }, { category: 'custom', label: 'boss-down!' }, true],
  [{ moment: 'custom', marker: 'Clip it!' }, { category: 'custom', label: 'clip it' }, true],
  [{ moment: 'custom', marker: 'x' }, { category: 'custom' }, false],
  [{ moment: 'custom' }, { category: 'kill' }, false],
  [{ wholeClip: true }, { category: 'kill' }, false],
] as const)('%o on %o: %s', (on, moment, fires) => {
  expect(triggerMatchesMoment(on, moment)).toBe(fires)
})

test('the camera shows in stretches that touch as one', () => {
  // These give 2 to 4, 0 to 2, nothing (20 is past the clip's end) and 9 to 10; the first two
  // touch at 2 and merge.
  const shows = [
    { on: { fromStartSec: 2 }, durationSec: 2 },
    { on: { firstSec: 2 } },
    { on: { fromStartSec: 20 } },
    { on: { lastPct: 0.1 } },
  ]
  expect(cameraIntervals({ shows }, 10)).toEqual([
    { startSec: 0, endSec: 4 },
    { startSec: 9, endSec: 10 },
  ])
  // No `shows` means the whole clip, while an empty list means never.
  expect([cameraIntervals({}, 12), cameraIntervals({}, 0), cameraIntervals({ shows: [] }, 12)]).toEqual([
    [{ startSec: 0, endSec: 12 }],
    [],
    [],
  ])
})

test('a wide clip lies whole in the middle of a tall frame', () => {
  // The height is 9/16 divided by 16/9, which is 81/256; what is left is split evenly above and
  // below.
  expect(defaultClipBox('portrait-fit', 9 / 16, 16 / 9)).toEqual({
    xPercent: 0,
    yPercent: (1 - 0.31640625) / 2,
    widthPercent: 1,
    heightPercent: 0.31640625,
  })
})
