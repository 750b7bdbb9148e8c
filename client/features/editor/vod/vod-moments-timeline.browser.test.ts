/*
 * Focuses a mark outside the zoomed view of a real browser layout and checks that the view moves
 * there, without the browser scrolling the lane itself.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { nextTick } from 'vue'
import '../../../style.css'
import { testI18n } from '../../../test/i18n.ts'
import type { StreamMoment } from './stream-moments.ts'
import VodMomentsTimeline from './VodMomentsTimeline.vue'

const HOURS = 4 * 3600
const MOMENTS = 1000

/**
 * One moment every 14.4 seconds, from 0 to 14385.6, so the last one lies just before the end.
 */
const moments = Array.from({ length: MOMENTS }, (_, n): StreamMoment => ({
  id: `${n}`,
  offsetSec: (n * HOURS) / MOMENTS,
  source: 'gep',
  category: 'kill',
}))

test('the keys move from moment to moment of a long stream, and the view follows', async () => {
  const timeline = mount(VodMomentsTimeline, {
    props: {
      moments,
      games: [],
      clips: [],
      durationSec: HOURS,
      currentTime: 0,
      selected: new Set<string>(),
      busy: false,
      canRename: true,
      canStyle: false,
      canPin: true,
      pinning: false,
    },
    global: { plugins: [testI18n()] },
    attachTo: document.body,
  })
  await nextTick()
  timeline.vm.zoomBy(HOURS) // zooms in as far as possible
  const marks = () => timeline.findAll<HTMLElement>('[data-timeline-window] button').map(({ element }) => element)
  const lane = timeline.get('[data-timeline-window]').element
  // Far fewer buttons than moments shows that distant marks aren't rendered once the view is
  // narrow.
  await expect.poll(() => marks().length).toBeLessThan(5)

  // The last rendered mark lies beyond the right edge, which gives the keys something to reach.
  const beyond = marks().at(-1)
  expect(beyond?.getBoundingClientRect().left).toBeGreaterThan(lane.getBoundingClientRect().right)
  beyond?.focus()
  await nextTick()
  // Browsers scroll a focused element into view, which would shift the marks against the span.
  expect(lane.scrollLeft).toBe(0)
  expect(beyond?.getBoundingClientRect().left).toBeLessThan(lane.getBoundingClientRect().right)
  // Another mark must follow the focused one, or the next Tab would leave the timeline too early.
  expect(marks().indexOf(document.activeElement as HTMLElement)).toBeLessThan(marks().length - 1)
  timeline.unmount()
})
