/*
 * Checks the answer of `leavesSettings` for real navigations, each starting on '/feed' with the
 * browser's history.
 */
import { expect, test } from 'vitest'
import { createRouter, createWebHistory, type Router } from 'vue-router'
import { leavesSettings } from './leaving.ts'

// Asking for '/feed' again fails as a duplicate, which counts as leaving, while the refused page
// fails in another way and doesn't.
test.each<[string, (router: Router) => Promise<unknown>, boolean]>([
  ['another page leaves them', (router) => router.push('/content'), true],
  ['the page below is shown by asking for it', (router) => router.push('/feed'), true],
  ['a new query of the page below', (router) => router.replace('/feed?post=1'), false],
  ['an address of theirs leads over the page below', (router) => router.push('/dashboard'), false],
  ['a refused page', (router) => router.push('/refused'), false],
])('%s', async (_case, navigate, leaves) => {
  const router = createRouter({
    history: createWebHistory(),
    routes: [
      {
        path: '/dashboard',
        component: {},
        meta: { access: 'account', opensSettings: true },
        // The redirect ends on the page below, so only the `opensSettings` of the address it came
        // from tells the two apart.
        beforeEnter: () => '/feed?x',
      },
      { path: '/refused', component: {}, beforeEnter: () => false },
      { path: '/:page', component: {} },
    ],
  })
  // Done before the hook is added, so that this first navigation gives no answer.
  await router.push('/feed')
  const answers: boolean[] = []
  router.afterEach((...navigation) => void answers.push(leavesSettings(...navigation)))
  await navigate(router)
  expect(answers).toEqual([leaves])
})
