/*
 * Tests that the management page goes away once the service no longer grants the role. The layout
 * is a stub, so its presence alone shows whether the console is open, and the router keeps its
 * history in memory.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { expect, test } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { ask } from '../../core/service/ask.ts'
import { fakeService } from '../../test/fakes.ts'
import { testI18n } from '../../test/i18n.ts'
import ManagementPage from './ManagementPage.vue'

test('the console closes when the service refuses something that the role could open before', async () => {
  const { answers } = fakeService({ 'GET /api/management': { role: 'admin' }, 'GET /api/metrics': 403 })
  const router = createRouter({
    history: createMemoryHistory('/management'),
    routes: [
      { path: '/management', name: 'management', component: {} },
      { path: '/', component: {} },
    ],
  })
  await router.push('/management')
  const page = mount(ManagementPage, {
    global: { plugins: [testI18n(), createPinia(), router], stubs: { ManagementLayout: true } },
  })
  await flushPromises()
  expect(page.find('management-layout-stub').exists()).toBe(true)

  // The role is refused from now on, but the page doesn't know yet. It is the refused request
  // below, made outside the page, that has to close the console and lead to "/".
  answers['GET /api/management'] = 403
  await expect(ask('GET /api/metrics', {}, { needs: {} })).rejects.toMatchObject({ status: 403 })
  await flushPromises()
  expect([page.find('management-layout-stub').exists(), router.currentRoute.value.path]).toEqual([false, '/'])
})
