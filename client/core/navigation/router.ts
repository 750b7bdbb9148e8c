import { createRouter, createWebHistory, type RouteLocationNormalized, type RouterScrollBehavior } from 'vue-router'
import { loadTexts } from '../../i18n/index.ts'
import { forgetRecovery, recoverFromMissingChunk } from './chunk-recovery.ts'
import { navigationGuard } from './navigation-guard.ts'
import type { AppRoute } from './route-meta.ts'

const HEADER_PX = 80

const scrollBehavior: RouterScrollBehavior = (to, _from, savedPosition) => {
  if (to.hash) return { el: to.hash, top: HEADER_PX, behavior: 'smooth' }
  if (savedPosition && to.meta.restoresScroll?.()) return savedPosition
  return { left: 0, top: 0 }
}

/** A page whose texts cannot be loaded opens all the same. */
async function loadPageTexts({ meta, fullPath }: RouteLocationNormalized) {
  if (!meta.texts) return
  await loadTexts(...meta.texts).catch((error: unknown) => console.error('Texts are missing:', fullPath, error))
}

export function createAppRouter(routes: readonly AppRoute[]) {
  const router = createRouter({ history: createWebHistory(), routes, scrollBehavior })
  router.beforeEach(navigationGuard)
  // Asked for this early, the texts load beside the page's code; `beforeResolve` only comes after it.
  router.beforeEach((to) => void loadPageTexts(to))
  router.beforeResolve(loadPageTexts)
  router.onError((error, to) => recoverFromMissingChunk(error, to, router))
  router.afterEach((_to, _from, failure) => {
    if (!failure) forgetRecovery()
  })
  return router
}
