/*
 * Mounts the deal card and the stream card with the plugins they need, and checks what they show,
 * link to and emit for given props.
 */
import { mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { expect, test } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { forgetUser } from '../../../core/session/teardown.ts'
import { fakeBridge, fakeService } from '../../../test/fakes.ts'
import { testI18n } from '../../../test/i18n.ts'
import PriceDealCard from './PriceDealCard.vue'
import StreamCard from './StreamCard.vue'

/**
 * New for each mount, so no store state passes from one card to the next. The route matches every
 * path, so links resolve without the app's real pages.
 */
function plugins() {
  const routes = [{ path: '/:rest(.*)', component: { render: () => null } }]
  return [createPinia(), testI18n(), createRouter({ history: createMemoryHistory(), routes })]
}

// In the first deal the discount and the low are strings, so neither counts. The second link shows
// that the id is encoded, `g/1` as `g%2F1`. The third has an id but isn't marked as eligible, so
// it gets no link.
test.each([
  [{ gameTitle: 'Saltmere', cut: '30', shopName: 'Keyhole', historicalLow: 'true' }, 'On sale at Keyhole', undefined],
  [
    { gameTitle: 'Saltmere', cut: 30, historicalLow: true, gameId: 'g/1', pathlumeEligible: true },
    'All-time low',
    '/games/external/g%2F1',
  ],
  [{ gameTitle: 'Saltmere', cut: 30, gameId: 'g1' }, '30% off', undefined],
])('a deal with %o', (detail: Readonly<Record<string, unknown>>, text, link) => {
  const card = mount(PriceDealCard, { props: { detail }, global: { plugins: plugins() } })
  expect(card.text()).toContain(text)
  expect(card.text().includes('All-time low')).toBe(detail['historicalLow'] === true)
  expect(card.find('a').exists() ? card.get('a').attributes('href') : undefined).toBe(link)
})

test('the apps open a stream in the browser, and a browser plays it in the card', async () => {
  fakeService({})
  const streamer = { userId: 'u1', displayName: 'okto_9' }
  const stream = {
    twitchLogin: 'okto 9',
    streamTitle: 'Day 12',
    thumbnailUrl: null,
    viewerCount: 1834,
    gameName: null,
    externalGameId: null,
    streamer,
  }
  // Returns whether the stream plays in the card, and the `watch` events, undefined if there were
  // none.
  const press = async () => {
    const card = mount(StreamCard, { props: { stream }, global: { plugins: plugins() } })
    await card.get('[aria-label="Watch stream"]').trigger('click')
    return [card.find('iframe').exists(), card.emitted('watch')]
  }
  expect(await press()).toEqual([true, undefined])
  forgetUser() // otherwise the card would still be playing
  fakeBridge()
  expect(await press()).toEqual([false, [['https://www.twitch.tv/okto%209']]])
})
