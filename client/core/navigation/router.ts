import {
  createRouter,
  createWebHistory,
  type RouteLocationNormalized,
  type RouteRecordRaw,
  type RouterScrollBehavior,
} from 'vue-router'
import { loadTexts } from '../../i18n/index.ts'
import { isNative } from '../build.ts'
import { scrollMotion } from '../screen/motion.ts'
import { coverPages } from './browser-back.ts'
import { forgetRecovery, recoverFromMissingChunk } from './chunk-recovery.ts'
import { navigationGuard } from './navigation-guard.ts'
import { notePageShown } from './page-return.ts'

const HEADER_PX = 80

/** The part of a page that the address has opened, if most of it would lie below the screen. */
function openedPart() {
  const part = document.querySelector('[data-opened-part]')
  const top = part ? part.getBoundingClientRect().top + window.scrollY : 0
  return top > window.innerHeight / 2 ? { left: 0, top: top - HEADER_PX } : undefined
}

const scrollBehavior: RouterScrollBehavior = (to, _from, savedPosition) => {
  if (to.hash) return { el: to.hash, top: HEADER_PX, behavior: scrollMotion() }
  return (savedPosition && to.meta.restoredScroll?.()) || openedPart() || { left: 0, top: 0 }
}

const loadPageTexts = ({ meta }: RouteLocationNormalized) => loadTexts(...(meta.texts ?? []))

export function createAppRouter(routes: readonly RouteRecordRaw[]) {
  const pages = createWebHistory()
  const router = createRouter({ history: isNative() ? pages : coverPages(pages), routes, scrollBehavior })
  router.beforeEach(navigationGuard)
  // Starts to load the texts beside the page's code. Only `beforeResolve`, which comes after that code, waits for them
  // and minds a failure.
  router.beforeEach((to) => void loadPageTexts(to).catch(() => {}))
  router.beforeResolve(loadPageTexts)
  router.onError((error, to) => recoverFromMissingChunk(error, to, router))
  router.afterEach((_to, _from, failure) => {
    if (failure) return
    forgetRecovery()
    notePageShown()
  })
  return router
}
