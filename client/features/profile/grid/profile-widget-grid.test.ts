/*
 * Mounts two grids with fake timers, to check that a grid stays hidden until its boxes are counted
 * or a time limit has passed.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { fakeService } from '../../../test/fakes.ts'
import { testI18n } from '../../../test/i18n.ts'
import ProfileWidgetGrid from './ProfileWidgetGrid.vue'

const profile = { userId: 'ada', displayName: 'Ada' }
const widgets = [{ key: 'LINKS', size: 'LARGE' }] as const

function open() {
  const grid = mount(ProfileWidgetGrid, {
    props: { profile, widgets, areCounted: false },
    global: { plugins: [testI18n()] },
  })
  // A box counts as waiting while it or an element around it has the class `invisible`.
  return { grid, isWaiting: () => grid.get('[data-widget]').element.closest('.invisible') !== null }
}

test('boxes appear together once all know their content, but don’t wait long for the slowest', async () => {
  vi.useFakeTimers()
  setActivePinia(createPinia())
  fakeService({})
  // Only the first grid gets `areCounted` later. The second never does, so just the passing of
  // time can reveal it.
  const [quick, slow] = [open(), open()]
  expect(quick.isWaiting()).toBe(true)
  await quick.grid.setProps({ areCounted: true })
  await flushPromises()
  expect([quick.isWaiting(), slow.isWaiting()]).toEqual([false, true])
  await vi.advanceTimersByTimeAsync(2500)
  expect(slow.isWaiting()).toBe(false)
})
