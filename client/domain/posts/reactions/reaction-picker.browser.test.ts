/*
 * Presses real keys in a browser page to check where focus goes when Tab leaves the open menu.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { h } from 'vue'
import '../../../style.css'
import { testI18n } from '../../../test/i18n.ts'
import ReactionPicker from './ReactionPicker.vue'

/**
 * The second button gives focus somewhere to land after the picker.
 */
const render = () => [h(ReactionPicker, () => h('button', 'Like')), h('button', 'Comment')]

test('Tab closes the reactions and goes on behind their button', async () => {
  const shown = mount({ render }, { attachTo: document.body, global: { plugins: [testI18n()] } })
  // Tab reaches the Like button, then the arrow opens the menu.
  await userEvent.keyboard('{Tab}{ArrowDown}')
  await vi.waitFor(() => expect(document.activeElement?.role).toBe('menuitem'))
  await userEvent.keyboard('{Tab}')
  expect(document.activeElement?.textContent).toBe('Comment')
  await vi.waitFor(() => expect(document.querySelector('[role="menu"]')).toBeNull())
  shown.unmount()
})
