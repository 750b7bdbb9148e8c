/*
 * Mounts the game menu in a real browser and drives it with the keyboard alone, from the first Tab
 * to the emitted choice.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import '../../../style.css'
import { testI18n } from '../../../test/i18n.ts'
import GameMenu from './GameMenu.vue'

test('a game is searched for and chosen by keyboard alone', async () => {
  const games = ['Valorant', 'Apex Legends'].map((label) => ({ key: label.toLowerCase(), label, count: 2 }))
  const menu = mount(GameMenu, {
    props: { modelValue: 'all', games, art: new Map(), total: 4 },
    attachTo: document.body,
    global: { plugins: [testI18n()] },
  })
  await userEvent.keyboard('{Tab}{Enter}')
  // Typing waits until an input holds the focus, since the keys go to whatever is focused at that
  // moment.
  await vi.waitFor(() => expect(document.activeElement?.tagName).toBe('INPUT'))
  await userEvent.keyboard('apex{ArrowDown}{ArrowDown}{Enter}')
  expect(menu.emitted('update:modelValue')).toEqual([['apex legends']])
  menu.unmount()
})
