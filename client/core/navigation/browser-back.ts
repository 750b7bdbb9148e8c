import { nextTick, watch } from 'vue'
import type { RouterHistory } from 'vue-router'
import { closableOverlays, dismissTop } from './back-dismiss.ts'

/** How many entries for overlays the history has above the page's own, up to the present one. */
const entriesAbovePage = (): number => history.state?.overlays ?? 0

/**
 * A browser's Back button knows only the history. So whatever lies over a page gets an entry there, from which going
 * back closes it and stays on the page. What was closed otherwise leaves its entry behind, which Back then skips.
 */
export function coverPages(pages: RouterHistory): RouterHistory {
  const { listen } = pages
  let entries = entriesAbovePage()

  function cover() {
    for (entries = entriesAbovePage(); entries < closableOverlays.value; entries++) {
      history.pushState({ ...history.state, overlays: entries + 1 }, '')
    }
  }
  watch(closableOverlays, cover)

  pages.listen = (onStep) =>
    listen((to, from, info) => {
      const before = entries
      entries = entriesAbovePage()
      if (info.delta !== 0 || entries === before) return onStep(to, from, info)
      if (to !== from) pages.replace(from) // the page has got another query since
      if (entries > before) return
      if (dismissTop()) void nextTick(cover)
      else history.go(-entries - 1)
    })
  return pages
}
