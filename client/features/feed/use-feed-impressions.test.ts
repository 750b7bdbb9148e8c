/*
 * Plays the part of the browser's `IntersectionObserver` to tell the tracker how much of each card
 * is visible, and moves a fake clock to decide for how long. Stopping the scope sends what was
 * collected, and the test compares that one request.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { fakeService } from '../../test/fakes.ts'
import { useFeedImpressions } from './use-feed-impressions.ts'

test('a card counts once if half of it, or half of the window, was covered by it for a second', async () => {
  vi.useFakeTimers()
  setActivePinia(createPinia())
  const { calls } = fakeService({ 'POST /api/feed/impressions': {} })
  let report: IntersectionObserverCallback | undefined
  vi.stubGlobal(
    'IntersectionObserver',
    class {
      constructor(callback: IntersectionObserverCallback) {
        // Kept so that `show` can report visibility whenever the test wants.
        report = callback
      }
      observe() {}
      disconnect() {}
    },
  )
  const scope = effectScope()
  const tracker = scope.run(() => useFeedImpressions())
  // The window is 800 high. 300 of 600 is half of a card, while 400 of 3000 is far less but covers
  // half of the window.
  const show = (target: Element, visible: number, height = 600) => {
    const entry = {
      target,
      isIntersecting: visible > 0,
      intersectionRect: { height: visible },
      boundingClientRect: { height },
      rootBounds: { height: 800 },
    }
    report?.([entry as IntersectionObserverEntry], {} as IntersectionObserver)
  }
  const card = (itemId: string, position: number) => {
    const element = document.createElement('div')
    tracker?.observeCard(element, { itemType: 'GAME', itemId }, position)
    return element
  }

  const [brief, seen, copy, tall] = [card('brief', 0), card('seen', 1), card('seen', 2), card('tall', 3)]
  show(brief, 300)
  vi.advanceTimersByTime(900)
  // Hidden after 900 ms, just short of the second, so this card never counts.
  show(brief, 0)
  show(seen, 300)
  show(tall, 400, 3000)
  vi.advanceTimersByTime(1000)
  // The copy is visible long enough, but it has the same type and id as the card already counted.
  show(copy, 600)
  vi.advanceTimersByTime(1000)
  // The same element is now at another position, and the request carries the new one, 7 instead of
  // 1.
  tracker?.observeCard(seen, { itemType: 'GAME', itemId: 'seen' }, 7)
  scope.stop()
  // Moves no time, but lets pending promises finish so that the request has been made.
  await vi.advanceTimersByTimeAsync(0)
  expect(calls.map(({ body }) => JSON.parse(String(body)))).toEqual([
    {
      impressions: [
        { itemType: 'GAME', itemId: 'seen', position: 7 },
        { itemType: 'GAME', itemId: 'tall', position: 3 },
      ],
    },
  ])
})
