/*
 * Takes the report dialog through three prompts from a fake desktop bridge: one dismissed, one
 * whose sending fails, and one that shows what is left of the player's note. The calls are counted
 * across the whole test, so the order of the steps matters.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { toastBus } from '../../core/toast/toast-bus.ts'
import { fakeBridge } from '../../test/fakes.ts'
import { testI18n } from '../../test/i18n.ts'
import ClipFailureReport from './ClipFailureReport.vue'

const buttons = () => Array.from(document.querySelectorAll<HTMLElement>('[role="dialog"] footer button'))
const note = () => document.querySelector('textarea')

test('clips that could not be saved are reported only when the player says so', async () => {
  const { bridge, tell } = fakeBridge()
  const { checkPrompt, dismissClipFailures, sendClipFailures } = bridge.diagnostics
  // Sending is answered, but with a refusal, so the promise itself does not reject.
  vi.mocked(sendClipFailures).mockResolvedValue({ ok: false })
  const toasts: string[] = []
  toastBus.add.on(({ detail }) => void toasts.push(detail ?? ''))
  mount(ClipFailureReport, {
    props: { bridge: bridge.diagnostics },
    global: { plugins: [createPinia(), testI18n()] },
  })
  expect(checkPrompt).toHaveBeenCalledOnce()

  tell('onPrompt', { count: 3 })
  await vi.waitFor(() => expect(document.body.textContent).toContain('3 clips didn'))
  buttons()[0]?.click()
  await flushPromises()
  expect(dismissClipFailures).toHaveBeenCalledOnce()

  tell('onPrompt', { count: 1 })
  await flushPromises()
  expect(document.body.textContent).toContain('A clip didn')
  // Setting the value by script fires no event, so the input event below has to tell the
  // component.
  note()!.value = 'Only in full screen'
  note()!.dispatchEvent(new Event('input'))
  buttons()[1]?.click()
  await flushPromises()
  expect(sendClipFailures).toHaveBeenCalledOnce()
  expect([buttons(), toasts]).toEqual([[], [expect.stringContaining('send the report')]])
  // Still the one call from the first prompt: sending does not also dismiss.
  expect(dismissClipFailures).toHaveBeenCalledOnce()

  tell('onPrompt', { count: 1 })
  await flushPromises()
  // After the failed sending, the player need not write the note again.
  expect(note()?.value).toBe('Only in full screen')
})
