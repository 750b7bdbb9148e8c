import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { effectScope, h, nextTick, shallowRef } from 'vue'
import type { GameDetails } from '../../domain/games/game-details.ts'
import { fakeService } from '../../test/fakes.ts'
import { testI18n } from '../../test/i18n.ts'
import type { ListedItem } from './feed-item.ts'
import FeedOverlays from './FeedOverlays.vue'
import { toGameCardModel } from './game-card-model.ts'
import { useFeedOverlays } from './use-feed-overlays.ts'
import type { FeedPage } from './use-feed-page.ts'

test('a game that was put into a playlist leaves the feed when the sheet closes', async () => {
  fakeService({
    'GET /api/playlists/my?externalGameId=g1': [{ playlistId: 'p1', title: 'Cosy', itemCount: 3 }],
    'POST /api/playlists/p1/items/add': {},
  })
  const removeGame = vi.fn<(gameId: string) => void>()
  const feed = {
    setup() {
      const overlays = useFeedOverlays(() => [])
      overlays.savedGame.show(toGameCardModel({ externalGameId: 'g1', name: 'Saltmere' } as GameDetails))
      const page = { overlays, feed: { items: shallowRef([]) }, actions: { removeGame } }
      return () => h(FeedOverlays, { page: page as unknown as FeedPage })
    },
  }
  mount(feed, { attachTo: document.body, global: { plugins: [createPinia(), testI18n()] } })
  const row = await vi.waitFor(() => {
    const found = document.querySelector<HTMLElement>('[role="checkbox"]')
    if (!found) throw new Error('no playlist yet')
    return found
  })
  row.click()
  await vi.waitFor(() => expect(row.getAttribute('aria-checked')).toBe('true'))
  expect(removeGame).not.toHaveBeenCalled()
  document.querySelector<HTMLElement>('[aria-label="Close"]')?.click()
  await vi.waitFor(() => expect(removeGame).toHaveBeenCalledWith('g1'))
})

const feedOf = (likeCount: number) => [{ post: { postId: 'p1', likeCount } }] as unknown as ListedItem[]

test('a viewer goes on with the record of its post in a feed that was read anew, or with its own when that lacks it', async () => {
  const items = shallowRef(feedOf(1))
  setActivePinia(createPinia())
  const overlays = effectScope().run(() => useFeedOverlays(() => items.value))
  const post = items.value[0]?.post
  if (!overlays || !post) throw new Error('no feed')
  overlays.viewed.value = { type: 'POST', post }

  items.value = feedOf(2)
  await nextTick()
  expect(overlays.shownPost('p1')).toBe(items.value[0]?.post)
  items.value = []
  await nextTick()
  expect(overlays.shownPost('p1')?.likeCount).toBe(2)
})
