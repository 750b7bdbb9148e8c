/*
 * Leads a router from the console to an editor and to another page, and checks which way back
 * finds the state that was left.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { defineComponent, ref } from 'vue'
import { createRouter, createWebHistory, RouterView } from 'vue-router'
import { provideConsolePlace } from './console-place.ts'

test('the console is restored when its user returns from an editor, and starts anew otherwise', async () => {
  // Lives outside the component, so it can be changed between visits; its value is read when the
  // console is left.
  const page = ref(0)
  const Console = defineComponent(() => {
    const found = provideConsolePlace()('page', () => page.value)
    return () => `found ${found}`
  })
  // The web history writes the previous path into `history.state`, by which the console recognizes
  // a return.
  const router = createRouter({
    history: createWebHistory(),
    routes: [
      { path: '/console', component: Console },
      { path: '/edit', name: 'edit-blog-post', component: {} },
      { path: '/feed', component: {} },
    ],
  })
  const shown = mount(RouterView, { global: { plugins: [router] } })
  const visit = async (...paths: string[]) => {
    for (const path of paths) await router.push(path)
    return shown.text()
  }
  expect(await visit('/console')).toBe('found undefined')
  page.value = 3
  // Each step is a push, so the console gets a new entry with `/edit` behind it. The route's name
  // marks it as an editor; `/feed` has no such name, so the next visit starts anew.
  expect(await visit('/edit', '/console')).toBe('found 3')
  expect(await visit('/feed', '/console')).toBe('found undefined')
})
