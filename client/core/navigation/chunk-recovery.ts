import type { RouteLocationNormalized, Router } from 'vue-router'
import { messageOf } from '../../../shared/message-of.ts'

const RELOADS_KEY = 'stale-chunk-reload'
const MISSING_CHUNK = /dynamically imported module|Importing a module script failed|Unable to preload CSS/i

function open(address: string) {
  if (!address.startsWith('#')) return location.assign(address)
  location.hash = address
  location.reload()
}

/**
 * A new deployment deletes the files of the old one. If a page of the old one needs such a file, this reloads the
 * client at the wanted address. If that doesn't help, it tries the start page once, and then gives up.
 */
export function recoverFromMissingChunk(
  error: unknown,
  to: Pick<RouteLocationNormalized, 'fullPath'>,
  router: Pick<Router, 'resolve'>,
) {
  if (!MISSING_CHUNK.test(messageOf(error))) return console.error('Navigation failed:', to.fullPath, error)

  const reloads = Number(sessionStorage.getItem(RELOADS_KEY) ?? 0)
  if (reloads >= 2) return console.error('Route chunk still unreachable after recovery:', to.fullPath)
  const address = router.resolve(to.fullPath).href
  const root = address.startsWith('#') ? '#/' : '/'
  sessionStorage.setItem(RELOADS_KEY, String(reloads + 1))
  setTimeout(() => open(reloads === 0 ? address : root))
}

export const forgetRecovery = () => sessionStorage.removeItem(RELOADS_KEY)
