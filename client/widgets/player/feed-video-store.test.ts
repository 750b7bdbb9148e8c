/*
 * Checks the state that clip players share: which clip plays by itself, and how muting and volume
 * affect each other. It calls the store directly, without any component.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test } from 'vitest'
import { effectScope } from 'vue'
import { useBackDismiss } from '../../core/navigation/back-dismiss.ts'
import { useFeedVideoStore } from './feed-video-store.ts'

// A new store for each test, so no reported clip or volume carries over.
beforeEach(() => setActivePinia(createPinia()))

// The reports run in order. A lead of 0.75 - 0.65 = 0.1 is below the margin of 0.15; 0.75 - 0.5 =
// 0.25 is enough.
test.each<[string, reports: [id: string, fraction: number][], active: string | null]>([
  [
    'of two alike, the one seen first',
    [
      ['a', 0.6],
      ['b', 0.6],
    ],
    'a',
  ],
  [
    'one that shows a little more takes nothing over',
    [
      ['a', 0.65],
      ['b', 0.75],
    ],
    'a',
  ],
  [
    'one that shows clearly more takes over',
    [
      ['a', 0.5],
      ['b', 0.75],
    ],
    'b',
  ],
  [
    'once the active one is gone, the best of the others',
    [
      ['a', 0.9],
      ['b', 0.1],
      ['c', 0.2],
      ['a', 0],
    ],
    'c',
  ],
  [
    'none, when none shows',
    [
      ['a', 0.9],
      ['a', 0],
    ],
    null,
  ],
])('the clip that plays by itself: %s', (_case, reports, active) => {
  const store = useFeedVideoStore()
  for (const [id, fraction] of reports) store.reportVisibility(id, fraction)
  expect(store.activeId).toBe(active)
})

test('no clip on the page plays while a dialog or viewer covers it', () => {
  const store = useFeedVideoStore()
  store.reportVisibility('a', 1)
  // Plays the part of an open dialog: stopping the scope ends its registration.
  const overlay = effectScope()
  overlay.run(() => useBackDismiss(true, () => {}))
  const covered = store.isActive('a')
  overlay.stop()
  expect([covered, store.isActive('a')]).toEqual([false, true])
})

test('volume 0 mutes, and the last volume is kept', () => {
  const store = useFeedVideoStore()
  store.setVolume(0.8)
  // Only mutes; the stored 0.8 stays, so unmuting brings it back.
  store.setVolume(0)
  expect([store.isMuted, store.effectiveVolume]).toEqual([true, 0])
  store.setMuted(false)
  expect(store.effectiveVolume).toBe(0.8)
})
