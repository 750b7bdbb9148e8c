/*
 * Mounts the cut timeline in a real browser, because heights and focus need true layout. The
 * render function reads the ref and the update handler writes it, so the component's own changes
 * come back to it as props, as they would with v-model.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { h, nextTick, shallowRef } from 'vue'
import '../../../style.css'
import { testI18n } from '../../../test/i18n.ts'
import type { CutSection } from './cut-sections.ts'
import VodCutTimeline from './VodCutTimeline.vue'

test('the area above stays in place when a first section is added, and removed sections can be restored', async () => {
  await page.viewport(1000, 600)
  const clips = shallowRef<readonly CutSection[]>([])
  const render = () =>
    h(VodCutTimeline, {
      clips: clips.value,
      durationSec: 3600,
      currentTime: 0,
      filmstrip: null,
      busy: false,
      canSave: true,
      canJoin: true,
      canStyle: true,
      exported: false,
      'onUpdate:clips': (next) => (clips.value = next),
    })
  const shown = mount({ render }, { attachTo: document.body, global: { plugins: [testI18n()] } })
  const height = () => shown.element.getBoundingClientRect().height
  // Measured while there are no sections. Both later heights must equal it exactly, or the content
  // above would shift.
  const empty = height()
  const cuts = [
    { startSec: 60, endSec: 90 },
    { startSec: 600, endSec: 660 },
  ]
  clips.value = cuts
  await nextTick()
  expect(height()).toBe(empty)

  await page.getByRole('button', { name: 'Remove all' }).click()
  // The parent's list is really empty here, so the component itself must remember what it gives
  // back on Enter.
  expect(clips.value).toEqual([])
  await userEvent.keyboard('{Enter}') // the button that restores them has the focus
  expect(clips.value).toEqual(cuts)
  expect(height()).toBe(empty)
  shown.unmount()
})
