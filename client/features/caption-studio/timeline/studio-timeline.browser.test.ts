/*
 * Mounts a timeline with 2000 adjoining captions and checks that its work doesn't grow with their
 * number. Cues with a counting getter reveal each read of their text, and the start edges show
 * which chips have content.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { testI18n } from '../../../test/i18n.ts'
import StudioTimeline from './StudioTimeline.vue'

const COUNT = 2000

test("thousands of captions aren't drawn again with the playhead, and covered ones have no content", async () => {
  let reads = 0
  const cues = Array.from({ length: COUNT }, (_, sec) => ({
    startSec: sec,
    endSec: sec + 1,
    get text() {
      reads += 1
      return `Line ${sec}`
    },
  }))
  const timeline = mount(StudioTimeline, {
    props: {
      durationSec: COUNT,
      currentTime: 0,
      cues,
      phase: 'applied',
      progress: 0,
      waveform: [0.5, 1],
      trimStart: 0,
      trimEnd: COUNT,
      canTrim: true,
      editable: true,
    },
    global: { plugins: [testI18n()] },
    attachTo: document.body,
  })
  const chips = timeline.findAll('[data-testid=caption-chip]')
  const edges = () => timeline.findAll('[data-testid=caption-start]').length
  await vi.waitFor(() => expect(edges()).toBe(1)) // the last one has no neighbour
  expect([chips.length, chips[1000]?.attributes('aria-label')]).toEqual([COUNT, 'Caption: Line 1000'])

  // Forgets the reads of the first drawing; moving the playhead must then cause none.
  reads = 0
  await timeline.setProps({ currentTime: 7 })
  expect([timeline.get('[role=slider]').attributes('aria-valuenow'), reads]).toEqual(['7', 0])

  await timeline.setProps({ selectedIndex: 1000 })
  // The selected caption gets its content although the next one adjoins it, in addition to the
  // last one.
  expect(edges()).toBe(2)
  timeline.unmount()
})
