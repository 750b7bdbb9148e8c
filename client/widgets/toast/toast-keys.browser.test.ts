/*
 * Follows the keyboard focus between an open dialog and the toasts above it. The dialog must have
 * taken the focus before the toasts appear, or Tab would start from somewhere else.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { h, ref } from 'vue'
import { useKestovaToast } from '../../core/toast/use-kestova-toast.ts'
import { testI18n } from '../../test/i18n.ts'
import KestovaModal from '../KestovaModal.vue'
import { KestovaToastHost } from './index.ts'

/**
 * Names the focused element by its label or, without one, by its text, so icon buttons and text
 * buttons compare alike.
 */
const focused = () => document.activeElement?.getAttribute('aria-label') ?? document.activeElement?.textContent?.trim()
const focusMovesTo = (name: string) => vi.waitFor(() => expect(focused()).toBe(name))

test('Tab leads from an open dialog to the buttons of new toasts and back', async () => {
  await page.viewport(800, 600)
  const visible = ref(true)
  const undo = vi.fn<() => void>()
  const render = () => [
    h(KestovaModal, { visible: visible.value, 'onUpdate:visible': (next) => (visible.value = next), title: 'Clips' }),
    h(KestovaToastHost),
  ]
  const shown = mount({ render }, { attachTo: document.body, global: { plugins: [testI18n()] } })
  await focusMovesTo('Close')
  const toast = useKestovaToast()
  toast.showSuccess('Clip removed', { label: 'Undo', run: undo })
  toast.showError('Not posted', { label: 'Try again', run: () => {} })
  await vi.waitFor(() => expect(document.querySelectorAll('.toast-stack button')).toHaveLength(2))

  await userEvent.keyboard('{Tab}')
  // The error was added second but its button is reached first.
  await focusMovesTo('Try again')
  await userEvent.keyboard('{Tab}')
  await focusMovesTo('Undo')
  await userEvent.keyboard('{Enter}')
  // The pressed button goes away with its toast, so the focus has to return to the dialog.
  await focusMovesTo('Close')
  expect(undo).toHaveBeenCalledOnce()
  // Works only if the dialog still listens to keys after the detour.
  await userEvent.keyboard('{Escape}')
  expect(visible.value).toBe(false)
  shown.unmount()
})
