/*
 * Checks what a request to go back closes. The overlays stand in one list for the whole module, so
 * each test stops its scope at the end to take its own off again.
 */
import { expect, test } from 'vitest'
import { effectScope, ref } from 'vue'
import { fakeBridge } from '../../test/fakes.ts'
import { dismissTop, holdBackDismiss, installMouseBack, useBackDismiss } from './back-dismiss.ts'

test('going back closes the newest overlay, unless one holds the page', () => {
  const scope = effectScope()
  const [panel, sheet, held] = [ref(true), ref(true), ref(false)]
  scope.run(() => {
    holdBackDismiss(held)
    useBackDismiss(panel, () => (panel.value = false))
    useBackDismiss(sheet, () => (sheet.value = false))
  })
  held.value = true
  // `dismissTop` returns true although nothing closes: the request is used up, and the router
  // doesn't get it.
  expect([dismissTop(), panel.value, sheet.value]).toEqual([true, true, true])
  held.value = false
  expect([dismissTop(), panel.value, sheet.value]).toEqual([true, true, false])
  expect([dismissTop(), panel.value]).toEqual([true, false])
  expect(dismissTop()).toBe(false)
  scope.stop()
})

test('the mouse’s back button beside a panel closes the panel and stays on the page', () => {
  fakeBridge()
  installMouseBack()
  const scope = effectScope()
  const panel = ref(true)
  const close = () => (panel.value = false)
  scope.run(() => useBackDismiss(panel, close))
  // Plays a panel that closes when pressed beside. If the press got through to it, the release
  // would find no overlay and would not be prevented.
  document.addEventListener('pointerdown', close, { once: true })

  const release = new MouseEvent('mouseup', { button: 3, bubbles: true, cancelable: true })
  document.body.dispatchEvent(new PointerEvent('pointerdown', { button: 3, bubbles: true }))
  document.body.dispatchEvent(release)
  expect([panel.value, release.defaultPrevented]).toEqual([false, true])
  scope.stop()
})
