import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { fakeBridge, fakeService } from '../../test/fakes.ts'
import { testI18n } from '../../test/i18n.ts'
import { useAchievementProgressStore } from './achievement-progress-store.ts'
import QuestDock from './QuestDock.vue'

const quest = { title: 'Server title', description: '', onboarding: true, current: 0, target: 1, linkRoute: '/explore' }
const earned = { earnedAt: '2026-05-01T10:00:00Z' }
const PROGRESS = 'GET /api/achievements/progress'

test('a late answer for the player before is dropped', async () => {
  setActivePinia(createPinia())
  fakeService({})
  const answers: ((items: object) => void)[] = []
  vi.stubGlobal('fetch', () => new Promise((resolve) => answers.push((items) => resolve(Response.json(items)))))
  const progress = useAchievementProgressStore()
  const first = progress.load('okto')
  progress.clear()
  const second = progress.load('tamsin')
  answers[1]?.([{ ...quest, code: 'SNIPPY' }])
  await second
  answers[0]?.([])
  await first
  expect([progress.loadedFor, progress.items.length, progress.phase]).toEqual(['tamsin', 1, 'active'])
})

test('the dock leads a new player to the next steps, and goes when all are done', async () => {
  const { answers } = fakeService({
    [PROGRESS]: [
      { ...quest, code: 'TAKE_A_TOUR', ...earned },
      { ...quest, code: 'FRIEND_OF_A_FRIEND' },
      { ...quest, code: 'SNIPPY', linkRoute: '/content' },
      { ...quest, code: 'BRAND_NEW', linkRoute: '/games' },
    ],
  })
  const pinia = createPinia()
  setActivePinia(pinia)
  const session = useAuthenticationStore()
  session.token = 'token'
  session.currentUser = { userId: 'okto', displayName: 'okto_9', birthDate: '2000-01-01' }
  const page = { render: () => null }
  const router = createRouter({
    history: createMemoryHistory(),
    routes: ['feed', 'games', 'explore', 'content'].map((name) => ({ name, path: `/${name}`, component: page })),
  })
  await router.push('/games')
  const dock = mount(QuestDock, { attachTo: document.body, global: { plugins: [pinia, router, testI18n()] } })
  await vi.waitFor(() => expect(dock.text()).toContain('1/4'))

  await dock.get('button').trigger('click')
  expect(dock.findAll('li a').map((link) => link.text())).toEqual([
    expect.stringContaining('Friend of a Friend'),
    'Download for desktop',
  ])
  expect(dock.findAll('li').at(-1)?.text()).toContain('Server title')

  await router.push('/feed')
  expect(dock.find('button').exists()).toBe(false)
  await router.push('/explore')
  expect([dock.find('button').exists(), dock.find('section').exists()]).toEqual([true, false])

  answers[PROGRESS] = [{ ...quest, code: 'TAKE_A_TOUR', ...earned }]
  await useAchievementProgressStore().refresh()
  expect(dock.find('button').exists()).toBe(false)
})

test('on the desktop its own quests are ordinary links', async () => {
  fakeBridge()
  const { questAction } = await import('./achievement-catalogue.ts')
  const item = { ...quest, code: 'SNIPPY', linkRoute: '/content' }
  expect([questAction(item, '/games'), questAction(item, '/content')]).toEqual([
    { kind: 'route', route: '/content' },
    undefined,
  ])
})
