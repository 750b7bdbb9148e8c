/*
 * Passes clicks on #accept, #manage and #vendors to the cmpAPI method of the same name; a missing
 * element is skipped.
 */
import type { PageApi } from '../../../shared/bridge/define.ts'
import type { cmpAPI } from '../../../shared/bridge/small-windows.ts'
import '../page.css'
import './cmp-first-layer.css'

declare global {
  interface Window {
    readonly cmpAPI: PageApi<typeof cmpAPI>
  }
}

for (const answer of ['accept', 'manage', 'vendors'] as const)
  document.querySelector(`#${answer}`)?.addEventListener('click', () => void window.cmpAPI[answer]())
