/*
 * Checks which moments, pins and Twitch markers of a recording become markers, and where they land
 * in a cut. The recordings are built in memory, with moments placed in seconds from the start, and
 * handed to the marker functions, so no file is read. The last test takes the same sample
 * recordings to the spans of the games played.
 */
import { expect, test } from 'vitest'
import { vodCutTitle } from '../../../shared/moments.ts'
import { vodGameSpans } from '../../../shared/vod-timeline.ts'
import { momentAt, sampleVod } from './test/sample-vod.ts'
import { vodCutMarkers, vodMomentMarkers } from './vod-markers.ts'

test('moments and pins are marked with the labels that the player gave them', () => {
  const vod = sampleVod({
    moments: [
      momentAt(5, 'save'),
      momentAt(9, 'ace'),
      momentAt(7, 'kill', { source: 'hotkey', externalId: 'key', label: 'Old' }),
    ],
    pins: [{ id: 'pin', offsetSec: 2, label: 'Start' }],
    momentLabels: { key: 'Mine' },
  })
  // Sorted by time, not by kind. The hotkey moment turns custom although it is a kill, and its
  // label is looked up by its externalId, key, so Mine beats Old.
  expect(vodMomentMarkers(vod)).toEqual([
    { atSec: 2, category: 'custom', label: 'Start' },
    { atSec: 7, category: 'custom', label: 'Mine' },
    { atSec: 9, category: 'multikill', label: 'Ace' },
  ])
  // With the save left out nothing remains, and the answer is then undefined, not an empty list.
  expect(vodMomentMarkers(sampleVod({ moments: [momentAt(5, 'save')] }))).toBeUndefined()
})

test('an ace counts once, and so does a goal that the game told in two ways', () => {
  const moments = [
    ...[10, 12, 14, 16, 18, 20].map((sec) => momentAt(sec, 'kill', { owGameId: '21640' })),
    momentAt(18, 'ace', { owGameId: '21640' }),
    momentAt(20, 'multikill', { owGameId: '21640' }),
  ]
  // 30.1 comes 100 ms after 30, within the 1,500 ms that count as one event, so the later report
  // goes.
  const goals = [30, 30.1, 60].map((sec) => momentAt(sec, 'goal', { owGameId: '10798' }))
  const markers = vodMomentMarkers(sampleVod({ moments: [...moments, ...goals] })) ?? []
  expect(markers.filter(({ category }) => category !== 'kill')).toEqual([
    { atSec: 18, category: 'multikill', label: 'Ace' },
    { atSec: 30, category: 'goal' },
    { atSec: 60, category: 'goal' },
  ])
  expect(vodCutTitle('Friday', 0, 'Valorant', markers)).toBe('Valorant - Ace')
})

test('a row of kills counts once, however often the game told that it grew', () => {
  // The steps of 2.3 and 2.7 seconds lie within this game's cluster gap, the 61 seconds before 80
  // don't.
  const moments = [14, 16.3, 19, 80].map((sec) => momentAt(sec, 'multikill', { owGameId: '7314' }))
  expect(vodMomentMarkers(sampleVod({ moments }))?.map(({ atSec }) => atSec)).toEqual([19, 80])
})

test('markers move along with the sections of a cut', () => {
  const vod = sampleVod({
    moments: [momentAt(110, 'kill'), momentAt(305, 'kill', { label: 'l'.repeat(40) })],
    twitchMarkers: [{ offsetSec: 102, label: 't'.repeat(40) }],
    pins: Array.from({ length: 60 }, (_, index) => ({ id: `${index}`, offsetSec: 300 + index / 10 })),
  })
  const sections = [
    { startSec: 100, endSec: 110 },
    { startSec: 300, endSec: 320 },
  ]
  // A section's end is exclusive, so the kill at 110 is dropped. The first section plays for 10
  // seconds, which puts 305 at 10 + 305 - 300 = 15.
  const markers = vodCutMarkers(vod, sections)
  expect(markers[0]).toEqual({ atSec: 2, category: 'custom', label: 't'.repeat(24) })
  expect(markers.filter(({ category }) => category === 'kill')).toEqual([
    { atSec: 15, category: 'kill', label: 'l'.repeat(40) },
  ])
  // The Twitch marker and 60 pins make 61 custom ones, of which 50 may stay; kills don't count
  // towards that.
  expect(markers.filter(({ category }) => category === 'custom')).toHaveLength(50)
})

test.each([
  [
    ['A', 'B'],
    [0, 60_000],
  ],
  [['A', 'B', 'C'], []],
  [['A'], [0]],
])('moments tell when the games %j were played', (gameNames, offsets) => {
  const moments = [momentAt(20, 'kill', { owGameId: '1' }), momentAt(60, 'kill', { owGameId: '2' })]
  expect(vodGameSpans(sampleVod({ gameNames, moments })).map(({ offsetMs }) => offsetMs)).toEqual(offsets)
})
