import { mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { afterEach, expect, test, vi } from 'vitest'
import { defineComponent, h, nextTick, ref } from 'vue'
import { RouterView } from 'vue-router'
import { fakeService } from '../../test/fakes.ts'
import { useBackDismiss } from './back-dismiss.ts'
import { createAppRouter } from './router.ts'

let unmount = () => {}
afterEach(() => unmount())

const [sheet, question] = [ref(false), ref(false)]
const Feed = defineComponent(() => {
  for (const open of [sheet, question]) useBackDismiss(open, () => (open.value = false))
  return () => h('h1', 'Feed')
})

test('a browser’s Back closes one thing after the other, and then leaves the page at once', async () => {
  fakeService({ 'GET /api/config/features': {}, 'GET /api/users/authorized': 401 })
  const pinia = createPinia()
  const meta = { access: 'anyone' } as const
  const router = createAppRouter([
    { path: '/explore', component: { render: () => h('h1', 'Explore') }, meta },
    { path: '/feed', component: Feed, meta },
  ])
  const shown = mount(RouterView, { attachTo: document.body, global: { plugins: [pinia, router] } })
  unmount = () => shown.unmount()
  await router.push('/explore')
  await router.push('/feed')
  const state = () => [
    router.currentRoute.value.fullPath,
    location.pathname + location.search,
    sheet.value,
    question.value,
  ]

  sheet.value = true
  await nextTick()
  question.value = true
  await nextTick()
  await router.replace('/feed?tab=following')
  const address = '/feed?tab=following'
  history.back()
  await vi.waitFor(() => expect(state()).toEqual([address, address, true, false]))
  history.back()
  await vi.waitFor(() => expect(state()).toEqual([address, address, false, false]))

  sheet.value = true
  await nextTick()
  sheet.value = false // by its own button
  await nextTick()
  history.back()
  await vi.waitFor(() => expect(state()).toEqual(['/explore', '/explore', false, false]))
})
