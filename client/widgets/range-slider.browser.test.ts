/*
 * Drives a slider with two thumbs by keyboard and mouse in a real browser. The parent's ref holds
 * the range, so each step builds on the value that went out through the update event and came back
 * as `modelValue`.
 */
import { mount } from '@vue/test-utils'
import { expect, onTestFinished, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { h, ref } from 'vue'
import '../style.css'
import { testI18n } from '../test/i18n.ts'
import KestovaRangeSlider from './KestovaRangeSlider.vue'

test('keys move each thumb as far as the other one, and a click moves the nearer one', async () => {
  const range = ref<readonly [number, number]>([2, 150])
  const render = () =>
    h(KestovaRangeSlider, {
      label: 'Total players',
      min: 2,
      max: 150,
      modelValue: range.value,
      'onUpdate:modelValue': (next: readonly [number, number]) => (range.value = next),
    })
  const shown = mount({ render }, { attachTo: document.body, global: { plugins: [testI18n()] } })
  onTestFinished(() => shown.unmount())
  const lowest = page.getByRole('slider', { name: 'Total players, lowest' })
  const highest = page.getByRole('slider', { name: 'Total players, highest' })

  await userEvent.tab()
  await expect.element(lowest).toHaveFocus()
  // One step takes 2 to 3, and PageUp adds ten for 13.
  await userEvent.keyboard('{ArrowRight}{PageUp}')
  expect(range.value).toEqual([13, 150])
  await userEvent.tab()
  // Home stops at the other thumb's 13 instead of the minimum of 2, and one more step down changes
  // nothing.
  await userEvent.keyboard('{ArrowLeft}{Home}{ArrowLeft}')
  expect(range.value).toEqual([13, 13])
  await expect.element(highest).toHaveFocus()

  const track = shown.get('.blocks').element
  // Both thumbs are at 13 now, so a click to their right has to move the upper one.
  await userEvent.click(track, { position: { x: track.clientWidth - 2, y: 4 } })
  expect(range.value[0]).toBe(13)
  expect(range.value[1]).toBeGreaterThan(145)
  await expect.element(page.getByText(range.value.join(' – '))).toBeVisible()
})
