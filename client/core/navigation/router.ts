import { createRouter, createWebHistory, type RouterScrollBehavior } from 'vue-router'
import './route-meta.ts'
import { forgetRecovery, recoverFromMissingChunk } from './chunk-recovery.ts'
import { navigationGuard } from './navigation-guard.ts'
import { routes } from './routes.ts'

const HEADER_PX = 80

const scrollBehavior: RouterScrollBehavior = (to, _from, savedPosition) => {
  if (to.hash) return { el: to.hash, top: HEADER_PX, behavior: 'smooth' }
  if (savedPosition && to.meta.restoresScroll?.()) return savedPosition
  return { left: 0, top: 0 }
}

export function createAppRouter() {
  const router = createRouter({ history: createWebHistory(), routes, scrollBehavior })
  router.beforeEach(navigationGuard)
  router.onError((error, to) => recoverFromMissingChunk(error, to, router))
  router.afterEach((_to, _from, failure) => {
    if (!failure) forgetRecovery()
  })
  return router
}
