import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { fakeService } from '../../test/fakes.ts'
import { testI18n } from '../../test/i18n.ts'
import KestovaGameChip from './KestovaGameChip.vue'
import KestovaGameSearch from './KestovaGameSearch.vue'

const GAME = { externalGameId: 'g 1', name: 'Hollow Reach', storeId: null, storeLink: null, storeImageUrl: null }

test('typing fast searches once, and names where the game is sold', async () => {
  vi.useFakeTimers()
  const platforms = ['STEAM', 'STANDALONE', 'EPIC'].map((source) => ({ ...GAME, source }))
  const service = fakeService({
    'GET /api/games/search/unified?query=hol&page=0&size=10': [
      { externalGame: { ...GAME, iconUrl: null, source: 'STEAM', platforms } },
      { externalGame: null },
      { externalGame: { ...GAME, externalGameId: 'g2', iconUrl: null, source: 'STANDALONE' } },
    ],
  })
  const search = mount(KestovaGameSearch, { attachTo: document.body, global: { plugins: [testI18n()] } })
  for (const text of ['h', 'ho', 'hol']) {
    await search.get('input').setValue(text)
    await vi.advanceTimersByTimeAsync(100)
  }
  await vi.advanceTimersByTimeAsync(1000)
  expect(service.calls).toHaveLength(1)
  const options = [...document.querySelectorAll('[role="option"]')].map((option) => option.textContent)
  expect(options).toEqual(['Hollow ReachSteam · Epic Games', 'Hollow Reach'])
})

const game = { gameTitle: ' Hollow Reach ', hashtag: 'HollowReach', externalGameId: 'g 1', pathlumeEligible: true }

test.each([
  ['/feed', game, '/hashtag/HollowReach?ugc=7'],
  ['/hashtag/hollowreach', game, '/games/external/g%201'],
  ['/hashtag/hollowreach', { ...game, pathlumeEligible: false }, undefined],
])('on %s a chip leads on', async (path, chipGame, target) => {
  const component = { render: () => null }
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [
      { path: '/hashtag/:tag', name: 'hashtag', component },
      { path: '/:rest(.*)', component },
    ],
  })
  await router.push(path)
  const chip = mount(KestovaGameChip, {
    props: { game: chipGame, ugcExperienceId: '7' },
    global: { plugins: [router] },
  })
  expect([chip.text(), chip.attributes('href')]).toEqual(['Hollow Reach', target])
})
