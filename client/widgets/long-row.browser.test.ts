/*
 * Scrolls through a long list of rows with uneven heights and back again, and checks which rows
 * are in the document and where they are.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { createApp, h } from 'vue'
import '../style.css'
import KestovaLongRow from './KestovaLongRow.vue'

const ROWS = 500
/**
 * Heights go from 300 to 700 and start again, so the estimate of 400 is right for only one row in
 * five.
 */
const heightOf = (number: number) => 300 + (number % 5) * 100

const drawn = () => [...document.querySelectorAll<HTMLElement>('.card')]
const find = (number: number) => document.querySelector<HTMLElement>(`#card-${number}`)
const cardInView = () => drawn().find((card) => card.getBoundingClientRect().bottom > 0)

let leave = () => {}
afterEach(() => leave())

test('only rows near the window are drawn, and neither the visible ones nor the focused one move', async () => {
  const list = createApp(() =>
    Array.from({ length: ROWS }, (_, number) =>
      h(KestovaLongRow, { key: number, estimate: 400 }, () =>
        h('div', { class: 'card', id: `card-${number}`, style: { height: `${heightOf(number)}px` } }, [h('input')]),
      ),
    ),
  )
  list.mount(document.body.appendChild(document.createElement('div')))
  leave = () => list.unmount()
  await vi.waitFor(() => expect(find(3)).not.toBeNull())

  find(1)?.querySelector('input')?.focus()
  for (let step = 0; step < 100; step += 1) {
    window.scrollBy(0, 200)
    // Waiting for a frame after each step lets rows be drawn and measured on the way.
    await new Promise(requestAnimationFrame)
  }
  await vi.waitFor(() => expect(cardInView()).toBeDefined())
  expect(drawn().length).toBeLessThan(30)
  // Row 0 is far away and gone, but row 1 stays because its input has the focus.
  expect([find(0), find(1) !== null]).toEqual([null, true])

  window.scrollTo(0, 0)
  // Row 2 must begin 300 + 400 = 700 pixels below the top of the body.
  await vi.waitFor(() =>
    expect(find(2)?.getBoundingClientRect().top).toBe(
      heightOf(0) + heightOf(1) + document.body.getBoundingClientRect().top,
    ),
  )
})
