import { mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { fakeBridge, fakeService } from '../../../test/fakes.ts'
import { testI18n } from '../../../test/i18n.ts'
import AutoplayTrailer from './AutoplayTrailer.vue'
import PriceDealCard from './PriceDealCard.vue'
import StreamCard from './StreamCard.vue'

function plugins() {
  const routes = [{ path: '/:rest(.*)', component: { render: () => null } }]
  return [createPinia(), testI18n(), createRouter({ history: createMemoryHistory(), routes })]
}

test.each([
  [{ gameTitle: 'Saltmere', cut: '30', shopName: 'Keyhole', historicalLow: 'true' }, 'On sale at Keyhole', undefined],
  [
    { gameTitle: 'Saltmere', cut: 30, historicalLow: true, gameId: 'g/1', pathlumeEligible: true },
    'All-time low',
    '/games/external/g%2F1',
  ],
  [{ gameTitle: 'Saltmere', cut: 30, gameId: 'g1' }, '30% off', undefined],
])('a deal %o', (detail: Readonly<Record<string, unknown>>, text, link) => {
  const card = mount(PriceDealCard, { props: { detail }, global: { plugins: plugins() } })
  expect(card.text()).toContain(text)
  expect(card.text().includes('All-time low')).toBe(detail['historicalLow'] === true)
  expect(card.find('a').exists() ? card.get('a').attributes('href') : undefined).toBe(link)
})

test('the apps open a stream outside, a browser plays it in its place', async () => {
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
  const press = async () => {
    const card = mount(StreamCard, { props: { stream }, global: { plugins: plugins() } })
    await card.get('[aria-label="Watch stream"]').trigger('click')
    return [card.find('iframe').exists(), card.emitted('watch')]
  }
  expect(await press()).toEqual([true, undefined])
  fakeBridge()
  expect(await press()).toEqual([false, [['https://www.twitch.tv/okto%209']]])
})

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
  window.dispatchEvent(new MessageEvent('message', { source, data: JSON.stringify(message) }))
  vi.advanceTimersByTime(3000)
  expect(trailer.emitted('failed') !== undefined).toBe(fails)
})
