/*
 * Tests the list of sections cut from a recording: storing it as a plan and reading it back,
 * adding sections, dragging their edges and finding neighbours. Checks with `toBe` matter here,
 * since an edit without effect has to return the very same list.
 */
import { expect, test } from 'vitest'
import {
  addSectionAround,
  addSectionAt,
  cutPlanFromSections,
  defaultSectionLengthSec,
  fitsCutPlan,
  moveSectionEdge,
  neighbourSection,
  removedGaps,
  sectionsFromCutPlan,
  type CutSection,
} from './cut-sections.ts'

const sections = (...spans: [startSec: number, endSec: number][]): CutSection[] =>
  spans.map(([startSec, endSec]) => ({ startSec, endSec }))

// Sections that touch have no removed piece between them, so 10 to 20 and 20 to 30 share the point
// 20. An empty list is one removed piece without points.
test.each([
  [sections([10, 20], [20, 30]), 60, [10, 20, 30], [true, false, false, true]],
  [sections([0, 60]), 60, [], [false]],
  [sections([0, 5], [8, 60]), 60, [5, 8], [false, true, false]],
  [[], 60, [], [true]],
])('%j of %s s are the same after storing and reading', (list, durationSec, points, removed) => {
  expect(cutPlanFromSections(list, durationSec)).toEqual({ points, removed })
  expect(sectionsFromCutPlan({ points, removed }, durationSec)).toEqual(list)
})

test.each([
  ['one piece too few', { points: [10], removed: [true] }],
  ['points that go back', { points: [10, 5], removed: [true, false, true] }],
  ['a piece too short for a clip', { points: [10, 10.5], removed: [true, false, true] }],
])('an invalid plan with %s is read as no sections', (_, plan) => expect(sectionsFromCutPlan(plan, 60)).toEqual([]))

test('a new section is one minute long if there is room, otherwise shorter, and is not added without any', () => {
  const first = addSectionAt([], 120, defaultSectionLengthSec(600), 600)
  expect(first).toEqual(sections([120, 180]))
  // 119.5 is free but has only half a second before the next section, 150 is inside one, and 600
  // and -1 are outside the recording.
  for (const atSec of [119.5, 150, 600, -1]) expect(addSectionAt(first, atSec, 60, 600)).toBe(first)
  // The section would run until 160 but stops where the next one starts.
  expect(addSectionAt(first, 100, 60, 600)).toEqual(sections([100, 120], [120, 180]))
})

const around = (atSec: number) => ({ startSec: atSec - 12, endSec: atSec + 6 })

test('a section around a moment ends at its neighbours', () => {
  // The gap from 10 to 10.8 is shorter than the minimum of one second, so nothing fits into it.
  // Around 25, the wanted 13 to 31 is cut to begin at 20.
  const list = sections([0, 10], [10.8, 20])
  expect(addSectionAround(list, 10.5, around(10.5), 60)).toBe(list)
  expect(addSectionAround(list, 25, around(25), 60)).toEqual([...list, ...sections([20, 31])])
})

test.each([
  ['start', 0, 10],
  ['start', 29.5, 29],
  ['end', 21, 22],
  ['end', 90, 60],
] as const)('the %s of a section, dragged to %s s, stops at %s s', (edge, toSec, stopsAt) => {
  // The second section ends at 30, so its start stays between 10, where the first one ends, and
  // 29. In the rows for the end it starts at 21, so its end stays between 22 and the recording's
  // 60.
  const moved = moveSectionEdge(sections([0, 10], [edge === 'start' ? 15 : 21, 30]), 1, edge, toSec, 60)
  expect(moved[1]?.[`${edge}Sec`]).toBe(stopsAt)
})

test('the neighbours of the active section, or of the playhead if none is active', () => {
  const list = sections([10, 20], [30, 40])
  const from = (activeIndex: number | undefined, atSec: number) =>
    ([-1, 1] as const).map((direction) => neighbourSection(list, { activeIndex, atSec }, direction))
  // The first row ignores the playhead at 99 because a section is active. In the second, the
  // section starting exactly at 30 counts as neither before nor after the playhead.
  expect([from(0, 99), from(undefined, 30), from(undefined, 25)]).toEqual([
    [-1, 1],
    [0, -1],
    [0, 1],
  ])
  expect(removedGaps(list, 40)).toEqual(sections([0, 10], [20, 30]))
})

/**
 * Each clip has a gap before it and the last one a gap after it, so n clips make 2n points: 500
 * for 250 clips, 502 for 251.
 */
const clips = (count: number) => Array.from({ length: count }, (_, n) => ({ startSec: n * 10 + 5, endSec: n * 10 + 8 }))

test('a recording can store 250 sections that do not touch', () => {
  expect([fitsCutPlan(clips(250), 9000), fitsCutPlan(clips(251), 9000)]).toEqual([true, false])
})
