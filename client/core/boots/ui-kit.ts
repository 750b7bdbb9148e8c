/*
 * Switches the document to the dark theme's class and registers the tooltip directive, whose type
 * is declared so that templates using `v-tooltip` can be checked.
 */
import { vTooltip } from '../../widgets/tooltip/index.ts'
import type { AppContext } from '../start.ts'

declare module 'vue' {
  interface GlobalDirectives {
    vTooltip: typeof vTooltip
  }
}

export default function uiKit({ app }: AppContext) {
  document.documentElement.classList.add('dark-mode')
  app.directive('tooltip', vTooltip)
}
