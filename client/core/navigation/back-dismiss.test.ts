import { expect, test } from 'vitest'
import { effectScope, ref } from 'vue'
import { dismissTop, holdBackDismiss, useBackDismiss } from './back-dismiss.ts'

test('going back closes the newest overlay, unless one holds the page', () => {
  const scope = effectScope()
  const [panel, sheet, held] = [ref(true), ref(true), ref(false)]
  scope.run(() => {
    holdBackDismiss(held)
    useBackDismiss(panel, () => (panel.value = false))
    useBackDismiss(sheet, () => (sheet.value = false))
  })
  held.value = true
  expect([dismissTop(), panel.value, sheet.value]).toEqual([true, true, true])
  held.value = false
  expect([dismissTop(), panel.value, sheet.value]).toEqual([true, true, false])
  expect([dismissTop(), panel.value]).toEqual([true, false])
  expect(dismissTop()).toBe(false)
  scope.stop()
})
