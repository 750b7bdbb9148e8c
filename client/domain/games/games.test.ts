/*
 * Tests the game search, the clip picker and the game chip as mounted components, and the fields
 * that a post gets from a choice of game. The service is faked by exact address, query included,
 * and fake timers stand in for the pauses of typing. The chip runs on a router in memory, because
 * its link depends on the current screen.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { fakeService } from '../../test/fakes.ts'
import { testI18n } from '../../test/i18n.ts'
import ClipGamePicker from './ClipGamePicker.vue'
import { gameFieldsOf } from './game-pick.ts'
import KestovaGameChip from './KestovaGameChip.vue'
import KestovaGameSearch from './KestovaGameSearch.vue'

/**
 * The space in the id shows whether links encode it: the chip's must end in g%201.
 */
const GAME = { externalGameId: 'g 1', name: 'Hollow Reach', storeId: null, storeLink: null, storeImageUrl: null }

test('typing fast searches once, and names where the game is sold', async () => {
  // Set before mounting, so that the component's timers are already the fake ones.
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
    // The letters come 100 ms apart, too close for a search between them; one call at the end
    // proves that "h" and "ho" were not sent.
    await vi.advanceTimersByTimeAsync(100)
  }
  await vi.advanceTimersByTimeAsync(1000)
  expect(service.calls).toHaveLength(1)
  const options = [...document.querySelectorAll('[role="option"]')].map((option) => option.textContent)
  // The hit without a game gives no row, and STANDALONE is named neither among the shops nor as
  // the only source.
  expect(options).toEqual(['Hollow ReachSteam · Epic Games', 'Hollow Reach'])
})

test('a list of games is worked from its field, which keeps Escape to itself', async () => {
  vi.useFakeTimers()
  const hits = ['g1', 'g2'].map((externalGameId) => ({ externalGame: { ...GAME, externalGameId, iconUrl: '/i.png' } }))
  fakeService({ 'GET /api/games/search/unified?query=hol&page=0&size=6': hits })
  const onEscape = vi.fn<() => void>()
  // Sits on the document to see whichever keys bubble up from the field, which is why the picker
  // is attached to the body.
  document.addEventListener('keydown', onEscape)
  const picker = mount(ClipGamePicker, { attachTo: document.body, global: { plugins: [testI18n()] } })
  const field = picker.get('input')
  await field.setValue('hol')
  await vi.advanceTimersByTimeAsync(300)
  // Gives the place of the selected row, or -1 when none is selected.
  const active = () => picker.findAll('[role="option"]').findIndex((row) => row.attributes('aria-selected') === 'true')
  const places = [active()]
  for (const key of ['ArrowUp', 'ArrowDown', 'ArrowDown']) {
    await field.trigger('keydown', { key })
    places.push(active())
  }
  // The highlight starts on the first row and stops at both ends: up from 0 stays at 0, and down
  // from 1 stays at 1.
  expect(places).toEqual([0, 0, 1, 1])
  await field.trigger('keydown', { key: 'Enter' })
  await field.trigger('keydown', { key: 'Escape' })
  const art = { url: '/i.png', kind: 'icon' }
  expect(picker.emitted('pick')).toEqual([[{ name: 'Hollow Reach', externalGameId: 'g2', art }]])
  // The listener counts every keydown, so zero means that none of the five keys pressed reached
  // the document.
  expect([picker.emitted('cancel')?.length, onEscape.mock.calls.length]).toEqual([1, 0])
})

// An undefined choice takes the detected name, trimmed, unless it is no real game, as with
// "Desktop". Null says that there is no game, and a picked game wins over the detected one.
test.each([
  [undefined, ' Saltmere ', { gameName: 'Saltmere' }],
  [undefined, 'Desktop', {}],
  [null, 'Saltmere', { noGame: true }],
  [{ name: 'Emberwake', externalGameId: 'g4' }, 'Saltmere', { gameName: 'Emberwake', externalGameId: 'g4' }],
])('the choice %j for a capture of "%s" is posted as %j', (choice, detected, fields) => {
  expect(gameFieldsOf(choice, detected)).toEqual(fields)
})

const game = { gameTitle: ' Hollow Reach ', hashtag: 'HollowReach', externalGameId: 'g 1', pathlumeEligible: true }

// Elsewhere the chip leads to the game's hashtag and carries the experience along. On that
// hashtag's own screen, whatever its case, it leads to the game's page, or has no link when there
// is none.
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
  // Awaited before mounting, so that the chip's first render already knows its screen.
  await router.push(path)
  const chip = mount(KestovaGameChip, {
    props: { game: chipGame, ugcExperienceId: '7' },
    global: { plugins: [router] },
  })
  expect([chip.text(), chip.attributes('href')]).toEqual(['Hollow Reach', target])
})
