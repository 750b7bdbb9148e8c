/*
 * Checks that a recording's files and its record are deleted together or not at all, and which
 * recordings are old enough to go. Real files in a temporary folder stand beside a real index in
 * another one, so that the folder's listing shows just the recordings' files.
 */
import { mkdirSync, readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { newTempFolder } from '../../files/test/temp-folder.ts'
import { STREAM_START_MS, sampleVod } from './test/sample-vod.ts'
import { createVodIndex, type VodIndex } from './vod-index.ts'
import { deleteVod, expiredVods, pruneVods, vodStorage } from './vod-storage.ts'

let folder: string
let index: VodIndex

beforeEach(() => {
  folder = newTempFolder('storage')
  index = createVodIndex({ userData: newTempFolder('storage-index') })
})

async function addVod(id: string, facts = {}) {
  const path = join(folder, `${id}.mp4`)
  writeFileSync(path, 'video')
  const segment = { path, t0Ms: STREAM_START_MS, endedMs: null, container: 'mp4' as const, sizeBytes: 2e9 }
  // The .mkv is named in the record but not written, so deleting has to pass over files that don't
  // exist.
  const second = { ...segment, path: join(folder, `${id} 2.mp4`), originalPath: join(folder, `${id} 2.mkv`) }
  writeFileSync(second.path, 'video')
  const vod = sampleVod({ id, segments: [segment, second], ...facts })
  await index.upsert(id, () => vod)
  return vod
}

test('a recording that cannot be deleted keeps all its files and its record', async () => {
  const vod = await addVod('kept')
  // A folder with something in it already has the name that the second file would be moved to, so
  // that move fails after the first file was set aside, which must then come back.
  mkdirSync(join(folder, 'kept 2.mp4.deleting', 'taken'), { recursive: true })
  expect(await deleteVod(index, vod)).toBe(false)
  expect(readdirSync(folder)).toEqual(['kept 2.mp4', 'kept 2.mp4.deleting', 'kept.mp4'])
  expect(index.get('kept')).toEqual(vod)
  // 2e9 for the first segment and twice 2e9 for the second, which has an original.
  expect(vodStorage(index.list())).toEqual({ vodCount: 1, bytes: 6e9, folders: [folder] })
})

test('old recordings go, except those that failed, are in use, are younger or were imported lately', async () => {
  await addVod('old')
  await addVod('watched')
  await addVod('failed', { state: 'failed' })
  await addVod('young', { streamStartedMs: STREAM_START_MS + 2 * 24 * 3600_000 })
  // At day 31 the young stream is 29 days old, and so inside the 30 days.
  const now = STREAM_START_MS + 31 * 24 * 3600_000
  await addVod('imported', { importedAt: new Date(now - 60_000).toISOString() })
  expect(expiredVods(index.list(), 30, now).map(({ id }) => id)).toEqual(['old', 'watched'])
  expect(expiredVods(index.list(), 90, now)).toEqual([])
  expect(await pruneVods({ index, keep: 30, isInUse: ({ id }) => id === 'watched', now })).toBe(1)
  expect(index.list().map(({ id }) => id)).toEqual(['watched', 'failed', 'young', 'imported'])
  expect(readdirSync(folder)).not.toContain('old.mp4')
})
