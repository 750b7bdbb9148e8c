/*
 * Checks which positions a slider from 0 to 10 emits for clicks and keys.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import '../style.css'
import SurfaceSlider from './SurfaceSlider.vue'

test('a click anywhere on the slider sets it, keys move it by a step, and a right click does nothing', async () => {
  const props = { label: 'Seek', at: 1, end: 10, step: 5, valueText: '0:01' }
  const attrs = { style: 'width: 200px; height: 20px' }
  const shown = mount(SurfaceSlider, { attachTo: document.body, props, attrs })
  const moves = () => shown.emitted('move')?.map(([to]) => Math.round(Number(to)))

  await userEvent.click(shown.element, { button: 'right', position: { x: 20, y: 10 } })
  expect(moves()).toBeUndefined()
  await userEvent.click(shown.element, { position: { x: 100, y: 10 } })
  // 100 of 200 pixels is half of 10, so 5. The click also begins and ends one hold.
  expect([moves(), shown.emitted('hold')]).toEqual([[5], [[true], [false]]])
  shown.element.focus()
  await userEvent.keyboard('{ArrowLeft}{ArrowRight}{End}')
  // Nothing writes the moves back, so `at` stays 1 for each key: 1 - 5 is raised to 0, 1 + 5 is 6,
  // and End gives 10.
  expect(moves()).toEqual([5, 0, 6, 10])
  shown.unmount()
})
