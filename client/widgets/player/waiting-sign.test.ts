/*
 * Mounts the sign for a bare video element, sends it media events by hand and reads the status
 * text after a set time on a fake clock.
 */
import { mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { testI18n } from '../../test/i18n.ts'
import WaitingSign from './WaitingSign.vue'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('a clip that waits for its data says so, also when it opens, but not during a quick jump', async () => {
  const video = document.createElement('video')
  const sign = mount(WaitingSign, { props: { video }, global: { plugins: [testI18n()] } })
  const after = async (event: string, ms: number) => {
    video.dispatchEvent(new Event(event))
    await vi.advanceTimersByTimeAsync(ms)
    return sign.get('[role=status]').text()
  }
  // `playing` must cancel a sign that is still due: nothing appears even a second later.
  expect([await after('waiting', 200), await after('playing', 1000)]).toEqual(['', ''])
  expect([await after('waiting', 1000), await after('playing', 0)]).toEqual(['Loading', ''])
  video.autoplay = true
  expect([await after('loadstart', 1000), await after('canplay', 0)]).toEqual(['Loading', ''])
  // A failed clip no longer waits, so `error` has to clear the sign just as `canplay` does.
  expect([await after('loadstart', 1000), await after('error', 0)]).toEqual(['Loading', ''])
})
