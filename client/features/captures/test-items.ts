/*
 * Builds complete library records, so that a test only has to name the fields it is about.
 */
import type { LibraryClip, ScreenshotRecord } from '../../../shared/records/library.ts'

/** For tests: a clip recorded by Kestova. `facts` replaces any of its fields. */
export const clipWith = (facts: Partial<LibraryClip> = {}): LibraryClip => ({
  id: 'clip',
  kind: 'clip',
  filePath: '/clips/clip.mp4',
  mediaUrl: '/media/clip',
  game: 'Saltmere',
  title: '',
  capturedAt: '2026-05-01T12:00:00.000Z',
  fileSize: 1000,
  sourceId: 'kestova',
  sourceName: 'Kestova',
  muted: false,
  ...facts,
})

/**
 * `facts` is spread last and wins over the defaults: `screenshotWith({ width: 5 })` is 5 wide and
 * still 1 high.
 */
export const screenshotWith = (facts: Partial<ScreenshotRecord> = {}): ScreenshotRecord => ({
  id: 'snip',
  kind: 'snip',
  filePath: '/shots/shot.png',
  mediaUrl: '/media/shot',
  game: 'Saltmere',
  capturedAt: '2026-05-01T12:00:00.000Z',
  width: 1,
  height: 1,
  fileSize: 10,
  ...facts,
})
