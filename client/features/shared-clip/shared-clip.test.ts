/*
 * Mounts the page once against a fake service and changes its token to go through the answers in
 * turn: a clip, a passing failure, a missing link and a refusal.
 */
import { createHead } from '@unhead/vue/client'
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { fakeService } from '../../test/fakes.ts'
import { testI18n } from '../../test/i18n.ts'
import SharedClipPage from './SharedClipPage.vue'

test('a link shows its clip without the name of its owner, and only one that is not found says that it is gone', async () => {
  // The page waits before it asks again, and fake timers skip that wait.
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { answers } = fakeService({ 'GET /api/cloud-clips/shared/good': { clipUrl: 'https://files/good.mp4' } })
  const plugins = [createPinia(), testI18n(), createHead()]
  const page = mount(SharedClipPage, { props: { shareToken: 'good' }, global: { plugins } })
  await flushPromises()
  expect(page.text()).toContain('Untitled clip')
  // A 503 says nothing about the link itself, so the page must go on loading instead of calling it
  // gone.
  answers['GET /api/cloud-clips/shared/revoked'] = 503
  await page.setProps({ shareToken: 'revoked' })
  await flushPromises()
  expect(page.text()).toContain('Loading the clip')
  answers['GET /api/cloud-clips/shared/revoked'] = 404
  // Within these five seconds the page asks again by itself, and now gets the 404.
  await vi.advanceTimersByTimeAsync(5000)
  await flushPromises()
  expect(page.get('[role=status]').text()).toContain('This link isn’t live any more')
  answers['GET /api/cloud-clips/shared/huge'] = 413
  await page.setProps({ shareToken: 'huge' })
  await flushPromises()
  expect(page.get('[role=status]').text()).toContain('This clip can’t be shown')
  vi.useRealTimers()
})
