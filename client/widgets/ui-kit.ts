import type { AppContext } from '../core/start.ts'
import { vTooltip } from './tooltip/index.ts'

declare module 'vue' {
  interface GlobalDirectives {
    vTooltip: typeof vTooltip
  }
}

export default function uiKit({ app }: AppContext) {
  document.documentElement.classList.add('dark-mode')
  app.directive('tooltip', vTooltip)
}
