/*
 * Plays a saved clip into the desktop telemetry and follows the nudge on a fake clock. It stays
 * for eight seconds, stops counting while the pointer is on it or an overlay is open, and does not
 * come a second time.
 */
import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { nextTick, ref } from 'vue'
import type { CaptureAction } from '../../../shared/bridge/shell.ts'
import { handleDesktopTelemetry } from '../../core/desktop/capture-actions.ts'
import { watchFirstClip } from '../../core/desktop/first-clip-nudge.ts'
import { useBackDismiss } from '../../core/navigation/back-dismiss.ts'
import { fakeBridge } from '../../test/fakes.ts'
import { inSetup } from '../../test/in-setup.ts'
import FirstClipNudge from './FirstClipNudge.vue'

const saved = { action: 'clip', outcome: 'saved' } as CaptureAction

test("a guest's first clip brings the nudge once, which waits while the pointer or an overlay is on it", async () => {
  vi.useFakeTimers()
  fakeBridge()
  setActivePinia(createPinia())
  vi.spyOn(document, 'hasFocus').mockReturnValue(true)
  const stop = watchFirstClip()
  const isCovered = ref(false)
  // Stands in for an open dialog: the nudge learns of overlays through what is registered here.
  inSetup(() => useBackDismiss(isCovered, () => {}))
  const card = { template: '<section />' }
  const nudge = mount(FirstClipNudge, { global: { stubs: { FirstClipCard: card } } })
  const isShownAfter = async (ms: number) => {
    // The first tick lets watchers start or stop their timers before the clock moves; the second
    // lets the result reach the DOM.
    await nextTick()
    vi.advanceTimersByTime(ms)
    await nextTick()
    return nudge.find('section').exists()
  }

  handleDesktopTelemetry(saved)
  expect(await isShownAfter(7999)).toBe(true)
  await nudge.find('section').trigger('pointerenter')
  expect(await isShownAfter(60_000)).toBe(true)
  await nudge.find('section').trigger('pointerleave')
  isCovered.value = true
  expect(await isShownAfter(60_000)).toBe(true)
  isCovered.value = false
  // 7999 ms had already passed before the pointer came, so the nudge surviving as long again shows
  // that the time starts anew.
  expect(await isShownAfter(7999)).toBe(true)
  expect(await isShownAfter(1)).toBe(false)

  handleDesktopTelemetry(saved)
  expect(await isShownAfter(0)).toBe(false)
  stop()
})
