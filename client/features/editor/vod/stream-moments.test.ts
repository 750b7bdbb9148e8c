import { expect, test } from 'vitest'
import type { VodMoment, VodRecord } from '../../../../shared/records/vod.ts'
import { clusterGapSec, clusterMoments, smallestGap } from './moment-marks.ts'
import { sampleStream } from './sample-stream.ts'
import { mergeMoments } from './stream-moments.ts'

const goal = (sec: number): VodMoment => ({
  externalId: `goal-${sec}`,
  atMs: 0,
  offsetMs: sec * 1000,
  category: 'goal',
  source: 'gep',
})
const idsOf = (vod: VodRecord, ...more: Parameters<typeof mergeMoments>[1][]) =>
  mergeMoments(vod, ...more).map(({ id }) => id)

const noted = (externalId: string, sec: number, source: 'TWITCH_MARKER' | 'SOCIAL' = 'TWITCH_MARKER') => ({
  externalId,
  offsetMs: sec * 1000,
  source,
  kind: 'marker',
  label: null,
})

test('goals that a game reports again within three seconds count once', () => {
  expect(idsOf(sampleStream({ moments: [0, 2, 4].map(goal) }))).toEqual(['goal-0', 'goal-4'])
})

test('moments of the service stand where they were recorded, and nowhere if they were not', () => {
  const t0Ms = 1_000_000
  const segment = { path: '', container: 'mp4' as const, sizeBytes: 1, endedMs: null }
  const vod = sampleStream({
    streamStartedMs: t0Ms,
    segments: [
      { ...segment, t0Ms: t0Ms + 10_000, durationSec: 20 },
      { ...segment, t0Ms: t0Ms + 60_000, durationSec: 20 },
    ],
    pins: [{ id: 'pin', offsetSec: 1, label: 'Mine' }],
    momentLabels: { late: 'Named' },
    socialScan: { state: 'done' },
  })
  const moments = mergeMoments(vod, [
    noted('early', 15),
    noted('between', 45),
    noted('late', 65),
    noted('laugh', 66, 'SOCIAL'),
  ])
  expect(moments.map(({ id, offsetSec, label }) => [id, offsetSec, label])).toEqual([
    ['pin', 1, 'Mine'],
    ['early', 5, undefined],
    ['late', 25, 'Named'],
  ])
})

test('moments of one kind that would touch share a mark', () => {
  const gap = clusterGapSec(1000, 1000)
  const moments = mergeMoments(sampleStream({ moments: [0, 10, 20, 40].map(goal) }))
  expect(clusterMoments(moments, gap).map(({ moments: held, atSec }) => [held.length, atSec])).toEqual([
    [3, 10],
    [1, 40],
  ])
  expect(clusterMoments(moments, 0)).toHaveLength(4)
  expect([smallestGap(moments), smallestGap([])]).toEqual([10, Infinity])
})
