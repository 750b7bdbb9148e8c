/*
 * Presses the real Back button of a browser's history against pages with overlays and a draft.
 * Steps in the history arrive later, so every result is awaited with `vi.waitFor`. The states
 * compare the router's address with the browser's, because the two could drift apart when a step
 * is taken back.
 */
import { mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { afterEach, expect, test, vi } from 'vitest'
import { defineComponent, h, nextTick, ref } from 'vue'
import { RouterView } from 'vue-router'
import { fakeService } from '../../test/fakes.ts'
import { useBackDismiss } from './back-dismiss.ts'
import { useDraftGuard } from './draft-guard.ts'
import { createAppRouter } from './router.ts'

/**
 * `openFrom` puts the real function here; the hook looks the variable up only when it runs.
 */
let unmount = () => {}
afterEach(() => unmount())

const [sheet, question] = [ref(false), ref(false)]
const Feed = defineComponent(() => {
  for (const open of [sheet, question]) useBackDismiss(open, () => (open.value = false))
  return () => h('h1', 'Feed')
})
let guard: ReturnType<typeof useDraftGuard>
const Editor = defineComponent(() => {
  // Always dirty, so each attempt to leave asks. `guard` is set only once the editor is mounted.
  guard = useDraftGuard({ isDirty: () => true })
  useBackDismiss(
    () => guard.isAsking,
    () => guard.keep(),
  )
  return () => h('h1', 'Editor')
})

async function openFrom(path: string, page: string) {
  fakeService({ 'GET /api/config/features': {}, 'GET /api/users/authorized': 401 })
  const pinia = createPinia()
  const meta = { access: 'anyone' } as const
  const router = createAppRouter([
    { path: '/explore', name: 'explore', component: { render: () => h('h1', 'Explore') }, meta },
    { path: '/feed', component: Feed, meta },
    { path: '/editor', name: 'editor', component: Editor, meta },
  ])
  const shown = mount(RouterView, { attachTo: document.body, global: { plugins: [pinia, router] } })
  unmount = () => shown.unmount()
  // Two pushes, so that there is a page below the tested one to go back to.
  await router.push(path)
  await router.push(page)
  return router
}

test('a browser’s Back closes one thing after the other, and then leaves the page at once', async () => {
  const router = await openFrom('/explore', '/feed')
  const state = () => [
    router.currentRoute.value.fullPath,
    location.pathname + location.search,
    sheet.value,
    question.value,
  ]

  sheet.value = true
  // Entries for overlays are added by a watcher, not at once. After both ticks the history has two
  // above the page's own.
  await nextTick()
  question.value = true
  await nextTick()
  // Changes the topmost entry only; those below keep the address without a query. Back lands on
  // them, and the new address has to be written there again.
  await router.replace('/feed?tab=following')
  const address = '/feed?tab=following'
  history.back()
  await vi.waitFor(() => expect(state()).toEqual([address, address, true, false]))
  history.back()
  await vi.waitFor(() => expect(state()).toEqual([address, address, false, false]))

  sheet.value = true
  await nextTick()
  // Its entry stays in the history. Back first lands on the page's own entry, finds nothing to
  // close, and has to go one further.
  sheet.value = false // by its own button
  await nextTick()
  history.back()
  await vi.waitFor(() => expect(state()).toEqual(['/explore', '/explore', false, false]))
})

test('a browser’s Back asks about a draft in its page, as often as it is pressed', async () => {
  const router = await openFrom('/explore', '/editor')
  const state = () => [router.currentRoute.value.path, location.pathname, guard.isAsking]
  // The second round begins with what the first question left in the history, which must neither
  // swallow a Back nor let it leave the page.
  for (const _ of ['once', 'twice']) {
    history.back()
    await vi.waitFor(() => expect(state()).toEqual(['/editor', '/editor', true]))
    guard.keep()
    await nextTick()
  }
  history.back()
  await vi.waitFor(() => expect(guard.isAsking).toBe(true))
  // Dropping the draft completes the navigation that was held up, without another Back.
  guard.drop()
  await vi.waitFor(() => expect(state()).toEqual(['/explore', '/explore', false]))
})
