/*
 * Mounts the trailer with a fake bridge and checks that it emits "failed" unless its frame reports
 * state 1 within the grace time.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { fakeBridge, fakeService } from '../../../test/fakes.ts'
import AutoplayTrailer from './AutoplayTrailer.vue'

test.each([
  ['says that it plays', { event: 'infoDelivery', info: { playerState: 1 } }, false],
  ['stays silent', { event: 'infoDelivery', info: { playerState: 3 } }, true],
])('in the apps, a framed trailer that %s', async (_, message, fails) => {
  vi.useFakeTimers()
  fakeService({})
  fakeBridge()
  const props = { url: 'https://youtu.be/abc', source: 'YOUTUBE' }
  const trailer = mount(AutoplayTrailer, { props })
  const frame = trailer.get('iframe')
  await frame.trigger('load')
  const source = (frame.element as HTMLIFrameElement).contentWindow
  // The message names the frame's own window as its source and carries its data as JSON text.
  window.dispatchEvent(new MessageEvent('message', { source, data: JSON.stringify(message) }))
  // This is the whole default grace time, GRACE_MS.
  vi.advanceTimersByTime(3000)
  expect(trailer.emitted('failed') !== undefined).toBe(fails)
})
