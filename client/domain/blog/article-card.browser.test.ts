/*
 * Mounts the article card in a browser page and clicks its "Report" button, to check that the
 * click reaches the button and not the link beneath it. The test builds the store and the router
 * itself and passes them in as plugins, so the card sees the session that is set here.
 */
import { mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { createMemoryHistory, createRouter } from 'vue-router'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { forgetUser } from '../../core/session/teardown.ts'
import '../../style.css'
import { testI18n } from '../../test/i18n.ts'
import ArticleCard from './ArticleCard.vue'

test('"Report" lies over the link that covers the card', async () => {
  const pinia = createPinia()
  const session = useAuthenticationStore(pinia)
  session.token = 'token'
  session.currentUser = { userId: 'me', displayName: 'me' }
  const component = { render: () => null }
  const router = createRouter({ history: createMemoryHistory(), routes: [{ path: '/:all(.*)', component }] })
  const post = {
    id: 'a1',
    slug: 'aim',
    title: 'Aim',
    createdAt: '2026-01-01T00:00:00Z',
    status: 'APPROVED',
    likeCount: 0,
    owningUser: { userId: 'tamsin', displayName: 'Tamsin' },
  } as const
  const card = mount(ArticleCard, {
    attachTo: document.body,
    props: { post },
    global: { plugins: [pinia, router, testI18n()] },
  })

  await page.getByRole('button', { name: 'Report' }).click()
  await expect.element(page.getByRole('dialog', { name: 'Report content' })).toBeVisible()
  // The memory history starts at "/", and the route matches every path, so a click that fell
  // through to the link would show here as another path.
  expect(router.currentRoute.value.path).toBe('/')
  card.unmount()
  forgetUser()
})
