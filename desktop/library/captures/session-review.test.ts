/*
 * Builds reviews from three listed clips and a table of moments by path. It checks which clips are
 * picked, their order and the moment each is shown with.
 */
import { expect, test } from 'vitest'
import type { ScoringMoment } from '../../../shared/moments.ts'
import type { LibraryClip } from '../../../shared/records/library.ts'
import { buildSessionReview } from './session-review.ts'

/**
 * The minute goes into the timestamp as it is, so it needs two digits.
 */
const clip = (id: string, minute: number) =>
  ({ id, filePath: `/clips/${id}.mp4`, capturedAt: `2026-03-01T20:${minute}:00.000Z` }) as LibraryClip
const clips = [clip('first', 10), clip('other', 20), clip('last', 30)]
const moments: Record<string, ScoringMoment[]> = {
  '/clips/first.mp4': [{ category: 'custom', atSec: 1 }],
  '/clips/last.mp4': [
    { category: 'custom', atSec: 1 },
    { category: 'kill', atSec: 2 },
    { category: 'ace', atSec: 3 },
  ],
}
const review = (...clipPaths: string[]) =>
  buildSessionReview({ startedAtMs: 1, endedAtMs: 2, clipPaths }, clips, (path) => moments[path] ?? [])

test('a review has the clips of its session, newest first, with the best that the game told', () => {
  // The deleted path matches no listed clip and is passed over; custom moments do not count, which
  // leaves the first clip without one.
  const found = review('/clips/first.mp4', '/clips/last.mp4', '/clips/deleted.mp4')?.clips
  expect(found?.map(({ id, moment }) => [id, moment])).toEqual([
    ['last', 'ace'],
    ['first', undefined],
  ])
  expect(review('/clips/deleted.mp4')).toBeUndefined()
})
