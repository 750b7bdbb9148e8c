/*
 * Tests what the page of a community template does with the service's answers, and how the listed
 * parts are read from a definition. openPack mounts a tiny component around useCommunityPack and
 * returns its live result, on which the tests call methods and read state.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { fakeService } from '../../../test/fakes.ts'
import { testI18n } from '../../../test/i18n.ts'
import { shownParts } from './shown-parts.ts'
import { type CommunityPack, useCommunityPack } from './use-community-pack.ts'

/**
 * The saved version is 2, so a listed version of 3 or 4 is newer. more is called for each request
 * and its fields win over the template, so an answer can differ from the one before.
 */
async function openPack(listedVersionNumber: number, more = () => ({})) {
  setActivePinia(createPinia())
  const template = { packId: 'a', owner: false, savedVersionNumber: 2, saveCount: 1, previews: [] }
  fakeService({
    'GET /api/style-packs/a': () => ({ ...template, listedVersionNumber, ...more() }),
    'DELETE /api/style-packs/a/save': {},
  })
  // Assigned during the setup of the component below. The composable runs there because it needs a
  // component with its plugins.
  let pack!: CommunityPack
  const Screen = defineComponent(() => {
    pack = useCommunityPack(() => 'a')
    return () => null
  })
  const router = createRouter({ history: createMemoryHistory(), routes: [{ path: '/', component: Screen }] })
  mount(Screen, { global: { plugins: [testI18n(), router] } })
  await flushPromises()
  return pack
}

test('a newer version is offered until the player declines it, and the next one is offered again', async () => {
  const pack = await openPack(3)
  const before = pack.offeredVersion
  pack.keep()
  expect([before, pack.offeredVersion]).toEqual([3, undefined])
  // Every openPack starts with a new store and a new component, so the refusal of version 3 must
  // have been kept outside them. Version 4 was not refused and is offered.
  expect([(await openPack(3)).offeredVersion, (await openPack(4)).offeredVersion]).toEqual([undefined, 4])
})

test('the owner is shown when a preview is finished', async () => {
  vi.useFakeTimers()
  const statuses = ['PENDING', 'READY']
  // Each request takes the next status: the first load gets PENDING, a later one READY.
  const pack = await openPack(1, () => ({ owner: true, version: { previewStatus: statuses.shift() } }))
  // Lets the time pass in which the page asks again, without really waiting.
  await vi.advanceTimersByTimeAsync(10_000)
  expect(pack.detail?.version?.previewStatus).toBe('READY')
})

test('a template can be removed again without signing in', async () => {
  const pack = await openPack(3)
  await pack.remove()
  expect(pack.detail).toMatchObject({ savedVersionNumber: null, saveCount: 0 })
})

test('a template that its author has taken back meanwhile is shown as gone', async () => {
  const pack = await openPack(3)
  // From here on the service knows no routes, so the removal no longer finds the template.
  fakeService({})
  await pack.remove()
  expect(pack.status).toBe('not-found')
})

// The null, the script element, the trigger without a condition and the bare text are dropped. A
// name that is not a text becomes empty. Of the ids, b and d turn into names, the unknown c stays
// as it is, and the number 4 disappears.
test('unknown parts of a template are left out of the list', () => {
  const parts = shownParts({
    elements: [null, { type: 'script' }, { id: 'a', type: 'text', name: {} }, { id: 'b', type: 'star', name: 'Star' }],
    sounds: [{ id: 'd', name: 'Ding' }],
    triggers: [{ on: null }, { on: { moment: 'kill' }, elementIds: ['b', 'c', 'd', 4] }, 'rule'],
  })
  expect(parts.elements.map(({ name }) => name)).toEqual(['', 'Star'])
  expect(parts.triggers).toEqual([{ on: { moment: 'kill' }, names: 'Star, c, Ding' }])
})
