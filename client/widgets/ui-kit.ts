/*
 * Prepares the page and the app for the widgets: dark mode, the tooltip directive and, only on
 * phones, the handling of orientation.
 */
import { isPhone } from '../core/build.ts'
import type { AppContext } from '../core/start.ts'
import { lockPortrait, watchFullscreenRotation } from './player/use-orientation-lock.ts'
import { vTooltip } from './tooltip/index.ts'

declare module 'vue' {
  interface GlobalDirectives {
    vTooltip: typeof vTooltip
  }
}

export default function uiKit({ app }: AppContext) {
  document.documentElement.classList.add('dark-mode')
  app.directive('tooltip', vTooltip)
  if (!isPhone()) return
  lockPortrait()
  watchFullscreenRotation()
}
