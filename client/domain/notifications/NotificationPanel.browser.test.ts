/*
 * Puts the panel between two real buttons and uses true key presses, since the browser's own Tab
 * order is what counts here. The feed is stubbed, so nothing inside the panel takes the focus on
 * the way.
 */
import { mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { h, ref } from 'vue'
import { fakeService } from '../../test/fakes.ts'
import { testI18n } from '../../test/i18n.ts'
import NotificationPanel from './NotificationPanel.vue'
import '../../style.css'

test('Tab leads out of the panel to what follows it, and closes it', async () => {
  fakeService({})
  // The parent holds the state, so the panel can close only by emitting `update:open`.
  const open = ref(false)
  const shown = mount(
    () => [
      h('button', { id: 'bell', onClick: () => (open.value = !open.value) }, 'Bell'),
      h(NotificationPanel, {
        toggle: '#bell',
        open: open.value,
        'onUpdate:open': (next: boolean) => (open.value = next),
      }),
      h('button', 'Next'),
    ],
    { attachTo: document.body, global: { plugins: [createPinia(), testI18n()], stubs: { NotificationFeed: true } } },
  )
  const bell = page.getByRole('button', { name: 'Bell' })
  ;(bell.element() as HTMLElement).focus()
  // Enter on a focused button fires its click, which opens the panel.
  await userEvent.keyboard('{Enter}')
  // Tab must start from the dialog, so the test waits until the focus is there.
  await expect.element(page.getByRole('dialog')).toHaveFocus()
  await userEvent.keyboard('{Tab}')
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
  await expect.element(page.getByRole('button', { name: 'Next' })).toHaveFocus()
  shown.unmount()
})
