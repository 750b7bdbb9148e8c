/*
 * Mounts the overlays with a minimal page object and follows one game through the playlist sheet.
 * The sheet is opened for the game during setup, the row of the only playlist is ticked, and the
 * sheet is closed. The fake service and the test share `containsGame`, so a later request for the
 * playlists agrees with what was added.
 */
import { mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { h, shallowRef } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import type { Game } from '../../domain/games/game.ts'
import { usePostList } from '../../domain/posts/list/use-post-list.ts'
import { fakeService } from '../../test/fakes.ts'
import { testI18n } from '../../test/i18n.ts'
import FeedOverlays from './FeedOverlays.vue'
import { toGameCardModel } from './game-card-model.ts'
import { useFeedOverlays } from './use-feed-overlays.ts'
import type { FeedPage } from './use-feed-page.ts'

/**
 * Looked up again at each call, because the row doesn't exist until the playlists have arrived.
 */
const row = () => document.querySelector<HTMLElement>('[role="checkbox"]')

test('a game that was added to a playlist leaves the feed when the sheet closes', async () => {
  let containsGame = false
  fakeService({
    'GET /api/playlists/my?externalGameId=g1': () => [{ playlistId: 'p1', title: 'Cosy', itemCount: 3, containsGame }],
    'POST /api/playlists/p1/items/add'() {
      containsGame = true
      return {}
    },
  })
  const removeGame = vi.fn<(gameId: string) => void>()
  const feed = {
    setup() {
      const posts = usePostList({ posts: () => [], remove() {} })
      const overlays = useFeedOverlays({ items: () => [], posts })
      // Runs inside `setup`, before the first render, so the sheet is already open when the
      // overlays are mounted.
      overlays.savedGame.show(toGameCardModel({ externalGameId: 'g1', name: 'Saltmere' } as Game))
      const page = { posts, overlays, feed: { items: shallowRef([]) }, actions: { removeGame } }
      return () => h(FeedOverlays, { page: page as unknown as FeedPage })
    },
  }
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [{ path: '/', component: { render: () => null } }],
  })
  mount(feed, { attachTo: document.body, global: { plugins: [createPinia(), router, testI18n()] } })
  await vi.waitFor(() => expect(row()?.getAttribute('aria-checked')).toBe('false'))
  row()?.click()
  await vi.waitFor(() => expect(row()?.getAttribute('aria-checked')).toBe('true'))
  // The tick alone must leave the feed as it is. Only closing the sheet removes the game.
  expect(removeGame).not.toHaveBeenCalled()
  document.querySelector<HTMLElement>('[aria-label="Close"]')?.click()
  await vi.waitFor(() => expect(removeGame).toHaveBeenCalledWith('g1'))
})
