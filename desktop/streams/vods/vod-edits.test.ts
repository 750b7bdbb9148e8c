/*
 * Runs the edits against a real index in a temporary folder that starts with one sample recording.
 * A second index made over the same folder plays the part of a restart, as it can know only what
 * is on the disk. Some tests write the index file themselves, to see how older, damaged or partly
 * unreadable contents are taken in.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { newTempFolder } from '../../files/test/temp-folder.ts'
import { createMomentFiles } from './moment-files.ts'
import { momentAt, sampleVod } from './test/sample-vod.ts'
import { createVodEdits, type VodEdits } from './vod-edits.ts'
import { createVodIndex, type VodIndex } from './vod-index.ts'

let userData: string
let index: VodIndex
let edits: VodEdits
const refreshLibrary = vi.fn<() => void>()

beforeEach(async () => {
  userData = newTempFolder('vods')
  index = createVodIndex({ userData })
  refreshLibrary.mockReset()
  edits = createVodEdits({ index, refreshLibrary })
  await index.upsert('vod-one', () => sampleVod())
})

// Each case breaks one rule. Three points make four parts and need four flags; two points with
// three flags fail only by their order; a region from 0.9 with a width of 0.5 ends at 1.4, beyond
// the picture. Null is a valid value for cuts, so the last case fails only because the recording
// doesn't exist.
test.each<[string, () => unknown]>([
  ['a flag too few', () => edits.setCuts('vod-one', { points: [1, 2, 3], removed: [true, false, true] })],
  ['points out of order', () => edits.setCuts('vod-one', { points: [2, 1], removed: [true, false, true] })],
  [
    'a region outside the picture',
    () => edits.setFacecam('vod-one', [{ offsetMs: 0, region: { x: 0.9, y: 0, w: 0.5, h: 0.5 } }]),
  ],
  [
    'two pins of one id',
    () =>
      edits.setPins('vod-one', [
        { id: 'a', offsetSec: 1 },
        { id: 'a', offsetSec: 2 },
      ]),
  ],
  ['an unknown recording', () => edits.setCuts('vod-two', null)],
])('%s is refused whole', async (_, edit) => {
  const before = index.list()
  expect(await edit()).toBeUndefined()
  expect(index.list()).toEqual(before)
})

test('edits that come together are all kept, over a restart too', async () => {
  const cuts = { points: [1, 2.5], removed: [false, true, false] }
  // None waits for another, so an edit that started from an outdated record would wipe out its
  // neighbour's field.
  await Promise.all([
    edits.setCuts('vod-one', cuts),
    edits.setMomentLabel('vod-one', 'moment', ' Best of all '),
    edits.setPins('vod-one', [
      { id: 'late', offsetSec: 9 },
      { id: 'early', offsetSec: 3, label: ` ${'x'.repeat(23)} y` },
    ]),
  ])
  // The pins come back in order of time. The long label ends with its last x, without the space
  // that stood at the cut.
  expect(createVodIndex({ userData }).get('vod-one')).toMatchObject({
    cuts,
    momentLabels: { moment: 'Best of all' },
    pins: [
      { id: 'early', offsetSec: 3, label: 'x'.repeat(23) },
      { id: 'late', offsetSec: 9 },
    ],
  })
  // Only the number of pins has changed what the library shows; cuts and labels don't refresh it.
  expect(refreshLibrary).toHaveBeenCalledOnce()
})

test('what happened in the streams is not written anew with every pin, and stays over a restart', async () => {
  const indexFile = join(userData, 'kestova-vod-index.json')
  const streams = ['vod-one', 'vod-two'].map((id, at) => sampleVod({ id, moments: [momentAt(at + 1, 'kill')] }))
  const vods = Object.fromEntries(streams.map((vod) => [vod.id, vod])) // as one file held it all once
  writeFileSync(indexFile, JSON.stringify({ version: 1, vods }))
  // The first edit has to move the moments out of the index file, and the second must not bring
  // them back.
  for (const offsetSec of [1, 2]) await edits.setPins('vod-one', [{ id: 'pin', offsetSec }])
  expect(readFileSync(indexFile, 'utf8')).not.toContain('externalId')

  index = createVodIndex({ userData })
  expect(index.list().map(({ moments }) => moments)).toEqual(streams.map(({ moments }) => moments))
  const again = [momentAt(9, 'goal')]
  await index.update('vod-one', { moments: again })
  expect(createVodIndex({ userData }).get('vod-one')?.moments).toEqual(again)
  // An emptied list has to be stored as well, or the earlier moments would return after a restart.
  await index.update('vod-one', { moments: [] })
  expect(createVodIndex({ userData }).get('vod-one')?.moments).toEqual([])
  await index.remove('vod-one')
  // Removing a recording takes its file of moments along and leaves the other one's alone.
  expect(readdirSync(join(userData, 'kestova-vod-moments'))).toEqual(['vod-two.json'])
})

test('the index goes on holding what happened until that is on the disk', async () => {
  const files = createMomentFiles(userData)
  const vod = sampleVod({ moments: [momentAt(1, 'kill')] })
  const kept = files.keep([vod])
  // Checked before the write is awaited: if the moments counted as held too early, a failed write
  // could lose them.
  expect(files.holds(vod)).toBe(false)
  await kept
  expect(files.holds(vod)).toBe(true)
})

test('what happened in a stream outlives a visit of an earlier version, which finds none of it', async () => {
  const moments = [momentAt(1, 'kill')]
  await index.update('vod-one', { moments })
  // The empty list in the index file must not win over the moments that were stored apart, while
  // the pin from that file is taken over.
  const vods = { 'vod-one': sampleVod({ moments: [], pins: [{ id: 'pin', offsetSec: 1 }] }) }
  writeFileSync(join(userData, 'kestova-vod-index.json'), JSON.stringify({ version: 1, vods }))
  expect(createVodIndex({ userData }).get('vod-one')).toMatchObject({ moments, pins: [{ id: 'pin' }] })
})

test('a pin takes its label along', async () => {
  await edits.setPins('vod-one', [{ id: 'pin', offsetSec: 1 }])
  await edits.setMomentLabel('vod-one', 'pin', 'Mine')
  // Null empties the pins, and the label stored under the pin's id goes too, so the record equals
  // the untouched sample again.
  expect(await edits.setPins('vod-one', null)).toEqual(sampleVod())
})

test('an unknown status of stream markers keeps the one before', async () => {
  await edits.noteMarkers('vod-one', [{ offsetSec: 5 }], 'SYNCED')
  // The cast gets a status past the type check that the schema doesn't know. The empty list of
  // markers is valid and still replaces the one before.
  await edits.noteMarkers('vod-one', [], 'BROKEN' as 'FAILED')
  expect(index.get('vod-one')).toMatchObject({ markerCount: 0, markerSyncStatus: 'SYNCED', twitchMarkers: [] })
})

test('a damaged index is set aside, and one unreadable entry costs nothing else', async () => {
  // The unreadable moment is dropped and the odd state is read as 'failed', but the pin beside
  // them survives.
  const stored = { ...sampleVod({ pins: [{ id: 'pin', offsetSec: 1 }] }), moments: [{ broken: true }], state: 'odd' }
  writeFileSync(join(userData, 'kestova-vod-index.json'), JSON.stringify({ version: 1, vods: { 'vod-one': stored } }))
  expect(index.get('vod-one')).toMatchObject({ moments: [], state: 'failed', pins: [{ id: 'pin' }] })

  // JSON that breaks off can't be read at all, so the list is empty. After the next write, one
  // file with 'corrupt' in its name remains.
  writeFileSync(join(userData, 'kestova-vod-index.json'), '{"vods": {')
  expect(index.list()).toEqual([])
  await index.upsert('vod-two', () => sampleVod({ id: 'vod-two' }))
  expect(readdirSync(userData).filter((name) => name.includes('corrupt'))).toHaveLength(1)
})
