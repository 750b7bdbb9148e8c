/// <reference types="@vitest/browser-playwright" />
import { expect, test, vi } from 'vitest'
import { cdp } from 'vitest/browser'
import { createApp, h, ref } from 'vue'
import { testI18n } from '../test/i18n.ts'
import KestovaModal from './KestovaModal.vue'

// Doesn't use the usual `mount`, which records all events and with them the elements where they happened.
test('a closed dialog is removed from memory once another has been opened', async () => {
  const isOpen = ref(false)
  const app = createApp({ render: () => h(KestovaModal, { visible: isOpen.value, title: 'Clips' }) })
  app.use(testI18n()).mount(document.createElement('div'))
  // Hands out only a `WeakRef`, and the element stays local to this function, so that the test
  // itself doesn't keep the dialog alive.
  async function openAndClose() {
    isOpen.value = true
    const dialog = await vi.waitUntil(() => document.querySelector('[role="dialog"]'))
    isOpen.value = false
    await vi.waitUntil(() => !document.querySelector('[role="dialog"]'))
    return new WeakRef(dialog)
  }

  const dialog = await openAndClose()
  // The test is about the dialog before the last one, so a second has to open and close first.
  await openAndClose()
  await expect
    .poll(async () => {
      // The engine collects garbage when it likes, so each poll asks for it through the DevTools
      // protocol before looking.
      await cdp().send('HeapProfiler.collectGarbage')
      return dialog.deref() === undefined
    })
    .toBe(true)
  app.unmount()
})
