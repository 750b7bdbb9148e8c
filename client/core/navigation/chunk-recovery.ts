import type { RouteLocationNormalized, Router } from 'vue-router'
import { messageOf } from '../../../shared/message-of.ts'
import { appTranslate } from '../../i18n/index.ts'
import { toastBus, type ToastMessage } from '../toast/toast-bus.ts'

const RELOADS_KEY = 'stale-chunk-reload'
const REACH_MS = 5000
const MISSING_CHUNK = /dynamically imported module|Importing a module script failed|Unable to preload CSS/i

function open(address: string) {
  if (!address.startsWith('#')) return location.assign(address)
  location.hash = address
  location.reload()
}

/** Without a connection, a reload would leave the browser's own error page in place of ours. */
const canReload = () =>
  fetch('/', { cache: 'no-store', signal: AbortSignal.timeout(REACH_MS) }).then(
    ({ ok }) => ok,
    () => false,
  )

/**
 * A new deployment deletes the files of the old one. If a page of the old one needs such a file, this reloads the
 * client at the wanted address. If that doesn't help, it tries the start page once, and then gives up.
 */
export async function recoverFromMissingChunk(
  error: unknown,
  to: Pick<RouteLocationNormalized, 'fullPath'>,
  router: Pick<Router, 'resolve'>,
) {
  if (!MISSING_CHUNK.test(messageOf(error))) return console.error('Navigation failed:', to.fullPath, error)

  if (!(await canReload())) return offerReload(error)
  const reloads = Number(sessionStorage.getItem(RELOADS_KEY) ?? 0)
  if (reloads >= 2) return console.error('Route chunk still unreachable after recovery:', to.fullPath)
  const address = router.resolve(to.fullPath).href
  const root = address.startsWith('#') ? '#/' : '/'
  sessionStorage.setItem(RELOADS_KEY, String(reloads + 1))
  open(reloads === 0 ? address : root)
}

export const forgetRecovery = () => sessionStorage.removeItem(RELOADS_KEY)

let offer: ToastMessage | undefined

/**
 * Offers to reload when a page can't load a part of itself, such as a dialog: after a new deployment, or on a bad
 * connection. The player decides when, because the page may hold a text that they have begun.
 */
export function offerReload(error: unknown) {
  if (!MISSING_CHUNK.test(messageOf(error))) return
  if (offer) void toastBus.remove.trigger(offer)
  const action = { label: appTranslate('appStatus.outdated.reload'), run: () => location.reload() }
  offer = {
    severity: 'warn',
    summary: appTranslate('toast.warn'),
    detail: appTranslate('appStatus.partMissing'),
    action,
  }
  void toastBus.add.trigger(offer)
}
