/*
 * Builds records and moments around one fixed stream start, so that tests can compare exact times;
 * facts from the caller are spread last and win.
 */
import type { VodMoment, VodRecord } from '../../../../shared/records/vod.ts'

export const STREAM_START_MS = Date.UTC(2026, 0, 1, 20)

export const sampleVod = (facts: Partial<VodRecord> = {}): VodRecord => ({
  id: 'vod-one',
  sessionClientId: 'one',
  state: 'ready',
  streamStartedMs: STREAM_START_MS,
  streamEndedMs: STREAM_START_MS + 3_600_000,
  interrupted: false,
  segments: [],
  moments: [],
  markerCount: 0,
  gameNames: [],
  createdAt: new Date(STREAM_START_MS).toISOString(),
  momentsUploaded: false,
  ...facts,
})

/**
 * Second 90 gives an `offsetMs` of 90,000 and an `atMs` that much after the start.
 */
export const momentAt = (sec: number, category: string, facts: Partial<VodMoment> = {}): VodMoment => ({
  externalId: `gep:${sec}:${category}`,
  atMs: STREAM_START_MS + sec * 1000,
  offsetMs: sec * 1000,
  category,
  source: 'gep',
  ...facts,
})
