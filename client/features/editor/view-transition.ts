import { nextTick } from 'vue'
import type { RouteLocationRaw, Router } from 'vue-router'
import { motionReduced } from '../../core/screen/motion.ts'

/**
 * Goes to another page, while elements with the same transition name on both pages move to their new place. Resolves
 * once the page is shown.
 */
export async function navigateWithTransition(router: Router, target: RouteLocationRaw, { replace = false } = {}) {
  const navigate = async () => {
    await (replace ? router.replace(target) : router.push(target))
    await nextTick()
  }
  if (!('startViewTransition' in document) || motionReduced()) return navigate()
  await document.startViewTransition(navigate).finished.catch(() => {})
}
