/*
 * Renders one game row with a deal at five widths and measures the real layout, so it needs a
 * browser. Both the name of the game and the shop must stay readable when space is short.
 */
import { mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { expect, test } from 'vitest'
import { h } from 'vue'
import { testI18n } from '../../../test/i18n.ts'
import PlaylistGameRow from './PlaylistGameRow.vue'
import '../../../style.css'

const name = 'Orbital Debt: Second Mortgage'
const listing = (externalGameId: string, source: string) => ({ externalGameId, source, storeLink: 'https://shop' })
/**
 * The game is listed in two shops. The row is expected to name the first one.
 */
const game = { ...listing('1', 'EPIC'), name, platforms: [listing('1', 'EPIC'), listing('2', 'STEAM')] }
const deals = [{ price: 25.99, currency: 'USD', cut: 35, regularPrice: 39.99 }]

test.each([210, 320, 490, 560, 640])('a row that is %i px wide shows the name of its game and the shop', (width) => {
  const row = mount(
    () =>
      h('div', { style: `display: flex; width: ${width}px` }, [
        h(PlaylistGameRow, { game: game as never, isTaken: () => false, deals: deals as never, disabled: false }),
      ]),
    { attachTo: document.body, global: { plugins: [createPinia(), testI18n()] } },
  )
  const shown = [...row.element.querySelectorAll('span')].find(({ textContent }) => textContent === name)
  // At 210 px the name needs more than 105 px, and from 320 px on more than 130.
  expect(shown?.getBoundingClientRect().width).toBeGreaterThan(Math.min(130, width / 2))
  const shop = row.element.querySelector('[aria-haspopup] span')
  expect(shop?.textContent).toBe('Epic Games')
  // Text that is cut off would make scrollWidth the larger one.
  expect(shop?.clientWidth).toBe(shop?.scrollWidth)
  row.unmount()
})
