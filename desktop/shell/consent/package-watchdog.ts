import { networkInterfaces } from 'node:os'
import type { PackageSet } from '../../platform/game-platform.ts'
import { startLoadDiagnosis } from './load-diagnosis.ts'
import { readPackageManagerState } from './package-manager-log.ts'
import { createPackageRelauncher, type LogSource } from './package-relauncher.ts'

const PROBE_MS = 10_000

/** Whether the server that packages come from can be reached. */
export const createOnlineCheck = (packageServerUrl: string) => async (): Promise<boolean> => {
  const hasNetwork = Object.values(networkInterfaces()).some((addresses) => addresses?.some((each) => !each.internal))
  if (!hasNetwork) return false
  await fetch(packageServerUrl, { method: 'HEAD', signal: AbortSignal.timeout(PROBE_MS) })
  return true
}

/** Explains packages of the game platform that do not arrive, and starts their manager anew where that can help. */
export function startPackageWatchdog({
  packages,
  log,
  isOnline,
}: {
  packages: PackageSet
  log: LogSource
  /** A failure counts as offline. */
  isOnline: () => Promise<boolean>
}): { stop(): void } {
  const relauncher = createPackageRelauncher({ packages, log, isOnline })
  const cancelDiagnosis = startLoadDiagnosis({
    packages,
    stopReason: relauncher.rendererStopReason,
    readState: () => readPackageManagerState(packages.logsFolderPath),
    onDiagnosis({ cause }) {
      if (cause === 'stalled-before-load') relauncher.noteStall('nothing loaded and owepm gave no reason')
      if (cause === 'awaiting-download') relauncher.noteDownloadPending()
    },
  })
  return {
    stop() {
      cancelDiagnosis()
      relauncher.stop()
    },
  }
}
