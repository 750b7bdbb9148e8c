/*
 * Tests how long toasts stay and what replaces, holds or closes them. The clock is fake, so a test
 * moves time on itself and then reads the texts on display. A toast's time runs only while it can
 * be read: the pointer or an open menu stops it.
 */
import { mount } from '@vue/test-utils'
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { toastBus } from '../../core/toast/toast-bus.ts'
import { useKestovaToast } from '../../core/toast/use-kestova-toast.ts'
import { loadCurrentTexts } from '../../i18n/index.ts'
import { claimTypingList } from '../menu/anchored-menu.ts'
import { KestovaToastHost } from './index.ts'

const toast = useKestovaToast()
const shown = () => [...document.querySelectorAll('.toast-stack p')].map((each) => each.textContent)
/**
 * The tick after the timers lets Vue remove the toasts that have run out before their texts are
 * read.
 */
const after = async (ms: number) => {
  vi.advanceTimersByTime(ms)
  await nextTick()
  return shown()
}
const retry = (run = () => {}) => ({ label: 'Retry', run })

beforeAll(loadCurrentTexts)
beforeEach(() => {
  vi.useFakeTimers()
  document.elementsFromPoint = () => [] // so that toasts find no free place
  mount(KestovaToastHost, {
    global: { stubs: { TransitionGroup: { template: '<div class="toast-stack"><slot /></div>' } } },
  })
})

test.each([
  ['an error', () => toast.showError('No'), 3000],
  ['an error with an action', () => toast.showError('No', retry()), 8000],
  ['a success', () => toast.showSuccess('Yes'), 3000],
  ['a success with an action', () => toast.showSuccess('Yes', retry()), 6000],
  ['a warning', () => toast.showWarning('Hm', 4500), 4500],
  ['a notification', () => toast.showNotification('tabler-bell', 'Tamsin', 'follows you'), 5000],
  ['an achievement', () => toast.showAchievement('100 clips', 'You have a type'), 10_000],
])('%s stays for the right time', async (_, show, life) => {
  show()
  // One millisecond before the end it is still there, so the two checks pin the time down exactly.
  expect(await after(life - 1)).toHaveLength(1)
  expect(await after(1)).toEqual([])
})

test('several toasts are shown at once, and one under the pointer stays', async () => {
  toast.showInfo('First')
  await after(2000)
  toast.showNotification('', '', 'Second')
  await nextTick()
  // An info toast without a title of its own begins with the word "Info", in the same paragraph.
  expect(shown()).toEqual(['InfoFirst', 'Second'])

  const stack = document.querySelector('.toast-stack')
  stack?.dispatchEvent(new Event('pointerenter'))
  expect(await after(60_000)).toHaveLength(2)
  stack?.dispatchEvent(new Event('pointerleave'))
  // "First" had used 2000 of its 3000 ms, so 1000 remain. The pointer stops the clock and doesn't
  // start it anew.
  expect(await after(1000)).toEqual(['Second'])
})

test('the same message again replaces its toast, unless that has a button', async () => {
  for (const _ of [1, 2, 3]) toast.showInfo('Add an element')
  for (const _ of [1, 2]) toast.showError('No', retry())
  // One is left of the three equal infos, and both errors stay: 1 + 2 = 3. Each button may belong
  // to a different failed action.
  expect(await after(0)).toHaveLength(3)
})

test('the time of a toast begins when the menu that hides it closes', async () => {
  // Claims the place of an open menu until `close` is called.
  const close = claimTypingList()
  await nextTick()
  toast.showInfo('First')
  expect(await after(60_000)).toHaveLength(1)
  close()
  await nextTick()
  // The full 3000 ms are still to come, although a minute has passed behind the menu.
  expect(await after(2999)).toHaveLength(1)
  expect(await after(1)).toEqual([])
})

test('a toast without a time stays until it is closed', async () => {
  // Goes straight to the bus, because this message carries no lifetime.
  void toastBus.add.trigger({ severity: 'warn', summary: 'Blocked' })
  await nextTick()
  expect(await after(600_000)).toEqual(['Blocked'])
  document.querySelector<HTMLElement>('.toast-stack [aria-label="Close"]')?.click()
  expect(await after(0)).toEqual([])
})

test('an action runs, then its toast closes', async () => {
  // The check inside the action proves the order: its toast is still shown while it runs.
  const run = vi.fn<() => void>(() => expect(shown()).toHaveLength(1))
  toast.showError('No', retry(run))
  await nextTick()
  document.querySelector<HTMLElement>('.toast-stack button')?.click()
  await nextTick()
  expect(run).toHaveBeenCalledOnce()
  expect(shown()).toEqual([])
})
