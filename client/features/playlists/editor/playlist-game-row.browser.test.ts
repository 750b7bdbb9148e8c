import { mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { expect, test } from 'vitest'
import { h } from 'vue'
import { testI18n } from '../../../test/i18n.ts'
import PlaylistGameRow from './PlaylistGameRow.vue'
import '../../../style.css'

const name = 'Orbital Debt: Second Mortgage'
const listing = (externalGameId: string, source: string) => ({ externalGameId, source })
const game = { ...listing('1', 'STEAM'), name, listings: [listing('1', 'STEAM'), listing('2', 'EPIC')] }

test.each([320, 490, 560, 640])('a row %i px wide shows the name of its game', (width) => {
  const row = mount(
    () =>
      h('div', { style: `display: flex; width: ${width}px` }, [
        h(PlaylistGameRow, { game: game as never, isTaken: () => false, deals: [], disabled: false }),
      ]),
    { attachTo: document.body, global: { plugins: [createPinia(), testI18n()] } },
  )
  const shown = [...row.element.querySelectorAll('span')].find(({ textContent }) => textContent === name)
  expect(shown?.getBoundingClientRect().width).toBeGreaterThan(130)
  row.unmount()
})
