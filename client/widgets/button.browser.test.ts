/*
 * Mounts a button with a long label in a flex row of fixed width, in a real browser with the real
 * stylesheet, and measures the result.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { h } from 'vue'
import '../style.css'
import KestovaButton from './KestovaButton.vue'

const words = 'Enregistrer dans le cloud et partager un lien'
const title = h('p', { class: 'grow truncate' }, 'A title that is cut at its end, as there is not enough room for all')
const button = () => h(KestovaButton, { icon: 'tabler-link' }, () => words)

// The numbers are the row's width and the button's expected height: wrapping the words makes it 52
// px high instead of 36.
test.each([
  ['wraps its words where it is alone and the row too short', [], 260, 52],
  ['keeps them in one line beside a text that can be cut', [title], 400, 36],
])('a button %s', (_, before, width, height) => {
  const row = () => h('div', { class: 'flex', style: { width: `${width}px` } }, [...before, button()])
  const shown = mount({ render: row }, { attachTo: document.body })
  const { offsetWidth, scrollWidth, clientWidth, offsetHeight } = shown.get('button').element
  // If the scroll width equals the client width, no word sticks out of the button.
  expect([scrollWidth, offsetHeight]).toEqual([clientWidth, height])
  expect(offsetWidth).toBeLessThanOrEqual(width)
  shown.unmount()
})
