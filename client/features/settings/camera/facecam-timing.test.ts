/*
 * Checks which camera delays are saved, and in which order, using fake timers in place of the real
 * pause.
 */
import { flushPromises } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import { fakeBridge } from '../../../test/fakes.ts'
import { useFacecamTiming } from './facecam-timing.ts'

test('a change is saved once, for the camera that was chosen then', async () => {
  vi.useFakeTimers()
  const { bridge } = fakeBridge()
  const device = ref('first')
  // The label follows the chosen device, so each saved label tells which camera the change was
  // for.
  vi.mocked(bridge.settings.getFacecamOffset).mockImplementation(async () => ({ label: device.value, offsetMs: 250 }))
  const saved = vi.mocked(bridge.settings.setFacecamOffset)
  const scope = effectScope()
  const timing = scope.run(() => useFacecamTiming(() => device.value))
  await flushPromises()
  expect(timing?.offsetMs.value).toBe(250)

  timing?.change(100)
  timing?.change(110)
  // Switching saves the waiting 110 at once under the first label; 100 was replaced before its
  // timer ran out.
  device.value = 'second'
  await flushPromises()
  expect(timing?.offsetMs.value).toBe(250)
  timing?.change(300)
  // Saves 0 immediately and cancels the waiting 300, so running the timers adds no call.
  timing?.reset()
  vi.runAllTimers()
  timing?.change(-20)
  // Ending the scope saves -20 without waiting for its timer.
  scope.stop()
  expect(saved.mock.calls).toEqual([
    [110, 'first'],
    [0, 'second'],
    [-20, 'second'],
  ])
})
