/*
 * Checks where a player ends up after cancelling a new playlist, also if they head for another
 * page right after that. A real router with its history in memory runs the navigation, while fake
 * timers and a page that loads on command fix the order of events.
 */
import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { createMemoryHistory, createRouter, RouterView } from 'vue-router'
import { fakeService } from '../../../test/fakes.ts'
import { testI18n } from '../../../test/i18n.ts'
import PlaylistCreatePage from './PlaylistCreatePage.vue'

const page = { template: '<main />' }
let arrive = () => {}
/**
 * Stays pending until the test calls `arrive`, which is replaced when the router asks for the
 * page.
 */
const slowPage = () => new Promise<typeof page>((resolve) => (arrive = () => resolve(page)))

test.each([
  ['nowhere else', false, '/'],
  ['another page, which still loads', true, '/slow'],
])('cancelled by a player who then goes to %s', async (_, goesOn, end) => {
  setActivePinia(createPinia())
  // Both cases share the window's history, so state left by an earlier one is cleared.
  window.history.replaceState(null, '')
  fakeService({})
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [
      { path: '/', component: page },
      { path: '/create', component: PlaylistCreatePage },
      { path: '/slow', component: slowPage },
      { path: '/broken', component: () => Promise.reject(new Error('Offline')) },
    ],
  })
  await router.push('/create')
  mount(RouterView, { attachTo: document.body, global: { plugins: [router, testI18n()] } })
  const cancel = await vi.waitUntil(() =>
    [...document.querySelectorAll('button')].find((each) => each.textContent?.trim() === 'Cancel'),
  )
  await expect(router.push('/broken')).rejects.toThrow('Offline') // the player stays, and can still go back
  vi.useFakeTimers()
  cancel.click()
  await vi.advanceTimersByTimeAsync(100)
  if (goesOn) void router.push('/slow')
  // Gives anything that the cancel has left to a timer the chance to run while the slow page still
  // loads; it must not pull the player back.
  await vi.advanceTimersByTimeAsync(1000)
  // Does nothing in the first case, where the slow page was never requested.
  arrive()
  await vi.waitFor(() => expect(router.currentRoute.value.path).toBe(end))
})
