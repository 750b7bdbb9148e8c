import type { VodRecord } from '../../../../shared/records/vod.ts'

/** For tests: a stream recording. */
export const sampleStream = (facts: Partial<VodRecord> = {}): VodRecord => ({
  id: 'vod-one',
  sessionClientId: 'one',
  state: 'ready',
  streamStartedMs: 0,
  streamEndedMs: 0,
  interrupted: false,
  segments: [],
  moments: [],
  markerCount: 0,
  gameNames: [],
  createdAt: '2026-01-01T00:00:00.000Z',
  momentsUploaded: false,
  ...facts,
})
