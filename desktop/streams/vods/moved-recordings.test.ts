/*
 * Runs the search for moved recordings, and the lookup of a poster, against real files in
 * temporary folders. The first test is one sequence: each step moves files, searches again and
 * reads the paths from the same index, so the steps depend on their order. The second carries an
 * index file from one settings folder to another.
 */
import { copyFileSync, mkdirSync, renameSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { VodSegment } from '../../../shared/records/vod.ts'
import { newTempFolder } from '../../files/test/temp-folder.ts'
import { makeClip } from '../../media/test/clips.ts'
import { followMovedRecordings } from './moved-recordings.ts'
import { sampleVod } from './test/sample-vod.ts'
import { createVodIndex, posterPathOf } from './vod-index.ts'

test('a recording that was renamed or moved is found again, and another file never taken for it', async () => {
  const videos = newTempFolder('moved')
  let folder = join(videos, 'Streams')
  mkdirSync(folder)
  // Reads `folder` at each call, so names follow when it is reassigned below.
  const at = (name: string) => join(folder, name)
  const segmentOf = (name: string, durationSec: number): VodSegment => {
    const path = makeClip(at(name), { colors: Array.from({ length: durationSec }, () => 'red') })
    return { path, t0Ms: 0, endedMs: null, container: 'mp4', durationSec, sizeBytes: statSync(path).size }
  }
  const index = createVodIndex({ userData: newTempFolder('moved-index') })
  const segments = [segmentOf('one.mp4', 1), segmentOf('two.mp4', 2), segmentOf('three.mkv', 3)]
  await index.upsert('vod-one', () => sampleVod({ segments }))
  const paths = () => index.get('vod-one')?.segments.map(({ path }) => path)

  // The copy has the size of one.mp4, but that file still lies at its path, so it does not count
  // as lost.
  copyFileSync(at('one.mp4'), at('a copy.mp4'))
  renameSync(at('two.mp4'), at('Ranked night.mp4'))
  mkdirSync(at('kept'))
  renameSync(at('three.mkv'), at('kept/three.mkv'))
  await followMovedRecordings(index)
  expect(paths()).toEqual([at('one.mp4'), at('Ranked night.mp4'), at('kept/three.mkv')])

  renameSync(folder, join(videos, 'Old streams'))
  folder = join(videos, 'Old streams')
  await followMovedRecordings(index)
  // Only the second path is checked: one.mp4 and its copy are alike in size and length, so either
  // may be taken for the first.
  expect(paths()?.[1]).toBe(at('Ranked night.mp4'))

  // As long as the lost file, so length alone could not tell them apart.
  makeClip(at('another.mp4'), { colors: ['red', 'blue'] })
  const movedVideos = newTempFolder('elsewhere')
  renameSync(at('Ranked night.mp4'), join(movedVideos, 'two.mp4'))
  await followMovedRecordings(index)
  expect(paths()?.[1]).toBe(at('Ranked night.mp4'))
  await followMovedRecordings(index, [movedVideos])
  expect(paths()?.[1]).toBe(join(movedVideos, 'two.mp4'))
})

test('the poster of a recording is where the settings are now', async () => {
  const [before, now] = [newTempFolder('before'), newTempFolder('now')]
  await createVodIndex({ userData: before }).upsert('vod-one', () =>
    sampleVod({ posterPath: posterPathOf(before, 'vod-one') }),
  )
  // The record was given a poster path in the old folder; only the index file moves.
  renameSync(join(before, 'kestova-vod-index.json'), join(now, 'kestova-vod-index.json'))
  expect(createVodIndex({ userData: now }).get('vod-one')?.posterPath).toBe(join(now, 'vod-posters', 'vod-one.jpg'))
})
