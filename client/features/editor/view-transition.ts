import { nextTick } from 'vue'
import type { RouteLocationRaw, Router } from 'vue-router'
import { motionReduced } from '../../core/screen/motion.ts'

/** Moves to another page while what both pages name alike glides into its new place. Done once the page shows. */
export async function navigateWithTransition(router: Router, target: RouteLocationRaw, { replace = false } = {}) {
  const navigate = async () => {
    await (replace ? router.replace(target) : router.push(target))
    await nextTick()
  }
  if (!('startViewTransition' in document) || motionReduced()) return navigate()
  await document.startViewTransition(navigate).finished.catch(() => {})
}
