/*
 * Checks how the panes are fitted to the window, and that chosen sizes survive a second
 * `usePaneLayout` call through local storage.
 */
import { beforeEach, expect, test } from 'vitest'
import { fitPanes, usePaneLayout } from './use-pane-layout.ts'

const STORED_AS = 'kestova.styleEditor.layout'
beforeEach(() => localStorage.clear())

test.each([
  [1200, 380],
  [900, 200],
  [300, 168],
])('the sidebar leaves enough room for the stage: %i px', (bodyWidth, drawn) => {
  // At 900 px, 340 for the inspector and 360 for the stage leave 200. At 300 px nothing is left,
  // so the minimum of 168 holds.
  expect(fitPanes({ sidebar: 9999, inspector: 340, dock: null }, bodyWidth, 800).sidebar).toBe(drawn)
})

test('sizes are remembered, and invalid stored values are ignored', () => {
  localStorage.setItem(STORED_AS, '{"sidebar":')
  const layout = usePaneLayout(1400, 800)
  expect(layout.sizes).toMatchObject({ sidebar: 192, inspector: 340, dock: 304 })
  layout.resize('dock', 5000)
  expect(JSON.parse(localStorage.getItem(STORED_AS) ?? '')).toEqual({ sidebar: 192, inspector: 340, dock: 600 })
  layout.reset('dock')
  expect(usePaneLayout(1400, 800).sizes.dock).toBe(304)
})
