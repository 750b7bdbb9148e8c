/*
 * Opens a playlist's page as its owner, brings up the question whether to delete it, and then
 * moves the page to another playlist. The question has to disappear without anything being
 * deleted. The steps wait for the page, since it loads its playlist from the fake service.
 */
import { createHead } from '@unhead/vue/client'
import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { fakeService } from '../../../test/fakes.ts'
import { testI18n } from '../../../test/i18n.ts'
import PlaylistPage from './PlaylistPage.vue'

const playlist = (playlistId: string, title: string) => ({
  playlistId,
  title,
  private: false,
  locked: true, // so it has no comments
  coverImageLink: null,
  items: [],
  updatedAt: '2026-05-01',
  user: { userId: 'me', displayName: 'me' },
})

const press = (selector: string) =>
  vi.waitFor(() => {
    // Throwing makes `waitFor` try again, so the click comes as soon as the element exists.
    const found = document.querySelector<HTMLElement>(selector)
    if (!found) throw new Error(`no ${selector} yet`)
    found.click()
  })
const question = () => document.querySelector('[role="dialog"]')?.textContent ?? ''

test('the question whether to delete a playlist closes when its page is left', async () => {
  const service = fakeService({
    'GET /api/playlists/p1': playlist('p1', 'Boats'),
    'GET /api/playlists/p2': playlist('p2', 'Snow'),
  })
  const pinia = createPinia()
  setActivePinia(pinia)
  // The user id equals that of the playlist's author, which makes this the player's own playlist.
  // The page gets the same Pinia below, so it sees this session.
  Object.assign(useAuthenticationStore(), { token: 'token', currentUser: { userId: 'me', displayName: 'me' } })
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [{ path: '/:name(.*)*', name: 'explore', component: { render: () => null } }],
  })
  const page = mount(PlaylistPage, {
    attachTo: document.body,
    props: { playlistId: 'p1' },
    global: { plugins: [pinia, router, testI18n(), createHead()] },
  })
  await press('[aria-label="Open menu"]')
  await press('[role="menuitem"]')
  await vi.waitFor(() => expect(question()).toContain('Delete Playlist'))
  // Only the prop changes and the page stays mounted, so unmounting can't be what closes the
  // question.
  await page.setProps({ playlistId: 'p2' })
  await vi.waitFor(() => expect(page.find('h1').text()).toBe('Snow'))
  // Without a dialog `question` returns an empty string.
  expect([question(), service.calls.some(({ name }) => name.startsWith('DELETE'))]).toEqual(['', false])
})
