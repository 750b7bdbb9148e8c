/*
 * Applies the desktop app's animation setting to the whole document, and fades pages in after
 * navigation. Both meet in the "motion-off" class, which fadeInElement respects through
 * canAnimate.
 */
import { nextTick, onScopeDispose, watchEffect, type Ref } from 'vue'
import { START_LOCATION, useRouter } from 'vue-router'
import { isDesktop } from '../build.ts'
import { useAccessibilityStore } from './accessibility.ts'
import { fadeInElement } from './motion.ts'

export function useMotionClass() {
  const accessibility = useAccessibilityStore()
  watchEffect(() => {
    document.documentElement.classList.toggle('motion-off', isDesktop() && !accessibility.animations)
  })
}

/** Lets each new page come up softly; a changed query is no new page. */
export function fadeInOnRouteChange(page: Ref<HTMLElement | null>) {
  const stop = useRouter().afterEach(async (to, from, failure) => {
    // Comparing the innermost route records also leaves out changes of parameters or hash within
    // one route.
    if (failure || from === START_LOCATION || to.matched.at(-1) === from.matched.at(-1)) return
    // The new page is in the document only after Vue's next update.
    await nextTick()
    if (page.value) fadeInElement(page.value)
  })
  onScopeDispose(stop)
}
