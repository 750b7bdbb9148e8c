/*
 * Mounts the whole gallery page at a wide and a narrow width and lets axe check the document for
 * accessibility violations. The last mounted page is kept in `unmount`, so that it is gone from
 * the body before the next width is tested.
 */
import { mount } from '@vue/test-utils'
import axe from 'axe-core'
import { createPinia } from 'pinia'
import { afterEach, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { createMemoryHistory, createRouter } from 'vue-router'
import '../../style.css'
import { routes } from '../../routes.ts'
import { fakeService } from '../../test/fakes.ts'
import { testI18n } from '../../test/i18n.ts'
import GalleryPage from './GalleryPage.vue'

let unmount = () => {}
afterEach(() => unmount())

test.each([1280, 390])('every control works with a screen reader, %i pixels wide', async (width) => {
  await page.viewport(width, 800)
  fakeService({})
  const router = createRouter({ history: createMemoryHistory(), routes: [...routes] })
  const shown = mount(GalleryPage, {
    attachTo: document.body,
    global: { plugins: [createPinia(), router, testI18n()] },
  })
  unmount = () => shown.unmount()
  const { violations } = await axe.run(document.body)
  // Comparing ids and HTML with an empty list makes a failure name the rule and the elements
  // concerned.
  expect(violations.map(({ id, nodes }) => [id, ...nodes.map(({ html }) => html)])).toEqual([])
})
