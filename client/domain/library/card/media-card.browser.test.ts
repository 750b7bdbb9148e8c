/*
 * Mounts a card in a real browser and checks that its buttons outlast a lost focus and a lifted
 * finger. Each test gets a card of its own, which `leave` unmounts afterwards.
 */
import { mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { nextTick } from 'vue'
import { clipWith } from '../../../features/captures/test-items.ts'
import '../../../style.css'
import { testI18n } from '../../../test/i18n.ts'
import MediaCard from './MediaCard.vue'

const card = page.getByTestId('media-card')
const choose = page.getByRole('checkbox')
let leave = () => {}

beforeEach(() => {
  // The card has to be in the document, because elements outside it can't take the focus or be
  // hovered.
  const shown = mount(MediaCard, {
    props: { item: clipWith(), onDelete: () => {} },
    attachTo: document.body,
    global: { plugins: [createPinia(), testI18n()] },
  })
  leave = () => shown.unmount()
})
afterEach(() => leave())

test('a card keeps its buttons while the pointer is on it, though one of them lets go of the focus', async () => {
  await card.hover()
  await expect.element(choose).toBeVisible()
  const button = choose.element() as HTMLElement
  button.focus()
  button.blur()
  // Vue updates the page a tick later; checked sooner, a button about to vanish would still be
  // found.
  await nextTick()
  expect(choose.query()).not.toBeNull()
})

test('what a finger presses on a card is still there once it has let go', async () => {
  card.element().querySelector('button')?.focus()
  await expect.element(choose).toBeVisible()
  card.element().dispatchEvent(new PointerEvent('pointerleave', { pointerType: 'touch' }))
  await nextTick()
  expect(choose.query()).not.toBeNull()
})
