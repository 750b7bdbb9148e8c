/*
 * Holds at most one pending trouble, a stop found in the host's log or a stall reported by the
 * caller, and answers it with a delayed relaunch. readEntry and noteStall set pending and call
 * schedule, whose timer runs relaunch; the ready and loading events clear it. The relaunch count
 * is never set back, so the limit of three holds for the life of the relauncher. Calling stop
 * drops the listeners and timers.
 */
import type { PackageSet } from '../../platform/game-platform.ts'
import type { Unsubscribe } from '../../runtime/runtime.ts'
import { subscribe } from './subscribe.ts'

const BASE_DELAY_MS = 15_000
const OFFLINE_WAIT_MS = 15_000
const DOWNLOAD_STALL_MS = 240_000
const MAX_RELAUNCHES = 3

/** The platform writes this into the host's log when its verification ends the package manager. */
const STOP_MARKER = '[owepm] package manager stopped by renderer'
/** Lines that this program has copied into its log from the package manager's own. */
const COPIED_LINE = '[owpm] '

/** The host's log: what it holds so far, and each new entry. */
export interface LogSource {
  snapshot(): readonly { message: string }[]
  onEntry(listener: (entry: { message: string }) => void): Unsubscribe
}

/** Starts the package manager anew when it has stopped or stalled, a few times and only with a network. */
export interface PackageRelauncher {
  /** Why the platform's verification has stopped it, while that stands. */
  rendererStopReason(): string | undefined
  noteStall(reason: string): void
  /** Nothing was downloaded yet: a stall unless something moves soon. */
  noteDownloadPending(): void
  stop(): void
}

export function createPackageRelauncher(options: {
  packages: PackageSet
  log: LogSource
  isOnline: () => Promise<boolean>
}): PackageRelauncher {
  const { packages, log, isOnline } = options
  let pending: { reason: string; byRenderer: boolean } | undefined
  let hasProgress = false
  let relaunches = 0
  let relaunchTimer: NodeJS.Timeout | undefined
  let stallTimer: NodeJS.Timeout | undefined
  let isOfflineNoted = false
  let isStopped = false

  function arm(delayMs: number) {
    // At most one relaunch timer is armed, so repeated stop lines push the relaunch back instead
    // of adding another. unref keeps the wait from holding the process open.
    clearTimeout(relaunchTimer)
    relaunchTimer = setTimeout(() => void relaunch(), delayMs).unref()
  }

  function schedule() {
    // The wait doubles with each relaunch made: 15 s, 30 s, then 60 s. Once three are spent,
    // pending stays set, so rendererStopReason goes on reporting a stop.
    if (relaunches < MAX_RELAUNCHES) return arm(BASE_DELAY_MS * 2 ** relaunches)
    clearTimeout(relaunchTimer)
    console.warn(
      `[ow-packages] owepm is still stopped (${pending?.reason}) after ${relaunches} relaunches — giving up until Kestova restarts`,
    )
  }

  async function relaunch() {
    if (isStopped || !pending) return
    const online = await isOnline().catch(() => false)
    // The network check takes time, and a ready event or a stop may have come meanwhile, so both
    // conditions are tested again.
    if (isStopped || !pending) return
    const { reason } = pending
    if (!online) {
      if (!isOfflineNoted)
        console.log(`[ow-packages] owepm stopped (${reason}) while offline — relaunching it once the network is back`)
      isOfflineNoted = true
      // Waiting for the network uses up none of the three relaunches and is repeated every 15 s
      // without limit.
      return arm(OFFLINE_WAIT_MS)
    }
    relaunches += 1
    isOfflineNoted = false
    console.log(`[ow-packages] relaunching the package manager (${relaunches}/${MAX_RELAUNCHES}) after: ${reason}`)
    try {
      await packages.relaunch()
    } catch (error) {
      console.warn('[ow-packages] package manager relaunch failed', error)
      if (!isStopped && pending) schedule()
    }
  }

  function onReady() {
    if (pending && relaunches > 0)
      console.log(
        `[ow-packages] package manager recovered after ${relaunches} ${relaunches === 1 ? 'relaunch' : 'relaunches'}`,
      )
    hasProgress = true
    pending = undefined
    clearTimeout(relaunchTimer)
    clearTimeout(stallTimer)
  }

  function onLoading() {
    hasProgress = true
    clearTimeout(stallTimer)
    // Loading settles a stall but not a stop by the renderer, which stands until ready.
    if (!pending || pending.byRenderer) return
    pending = undefined
    clearTimeout(relaunchTimer)
  }

  function readEntry({ message }: { message: string }) {
    const at = message.startsWith(COPIED_LINE) ? -1 : message.indexOf(STOP_MARKER)
    if (at < 0) return
    const reason = message
      .slice(at + STOP_MARKER.length)
      .replace(/^\s*-\s*/, '')
      .trim()
    pending = { reason: reason || 'no reason given', byRenderer: true }
    schedule()
  }

  function noteStall(reason: string) {
    if (isStopped || pending || hasProgress) return
    pending = { reason, byRenderer: false }
    schedule()
  }

  const unsubscribe = [subscribe(packages, 'ready', onReady), subscribe(packages, 'loading', onLoading)]
  // The snapshot is read and the listener added without a pause between them, so stops logged
  // before and after creation both count.
  for (const entry of log.snapshot()) readEntry(entry)
  unsubscribe.push(log.onEntry(readEntry))

  return {
    rendererStopReason: () => (pending?.byRenderer ? pending.reason : undefined),
    noteStall,
    noteDownloadPending() {
      // stallTimer is never set back to undefined, so a relauncher arms one download wait in its
      // life, even after that wait has ended.
      if (isStopped || hasProgress || stallTimer) return
      const minutes = Math.round(DOWNLOAD_STALL_MS / 60_000)
      stallTimer = setTimeout(() => noteStall(`owepm downloaded nothing in ${minutes} min`), DOWNLOAD_STALL_MS).unref()
    },
    stop() {
      isStopped = true
      clearTimeout(relaunchTimer)
      clearTimeout(stallTimer)
      for (const end of unsubscribe) end()
    },
  }
}
