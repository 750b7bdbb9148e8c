import type { GameEventPackage } from '../../../platform/game-platform.ts'
import { createArrivalLog } from './arrival-log.ts'
import type { FeatureOutcome } from '../feature-registration.ts'
import type { PackageVersions } from '../package-versions.ts'
import type { Arrival, Channel } from '../payload.ts'
import { isWithheldScope, redact, redactArrival } from '../redaction.ts'
import { loggedGepCalls, tapGepEmit } from './emit-tap.ts'
import { openGepEventLog } from './event-log.ts'
import { openGepTrace, type ClipWindowRecord, type GepOffsetTrace } from './offset-trace.ts'
import { openGepRecording } from './recording.ts'
import { openGepShapeDump } from './shape-dump.ts'

interface GepDiagnosticsOptions {
  userData: string
  appVersion: string
  versions: PackageVersions
}

/**
 * Writes down what the game events package reports. The program's log always gets a part of it. The files beside are
 * for developers, and each is only written if its environment variable is set.
 */
export function openGepDiagnostics({ userData, appVersion, versions }: GepDiagnosticsOptions) {
  const log = createArrivalLog()
  const recording = openGepRecording(userData)
  const eventLog = openGepEventLog(userData, { appVersion, runtime: `Node ${process.versions.node}` })
  const shapes = openGepShapeDump(userData)
  const trace = openGepTrace(userData)

  const versionAtStart = versions.packageVersion('gep')
  if (versionAtStart !== undefined) {
    recording?.packageEvent('ready', 'gep', versionAtStart)
    eventLog?.packageVersion('gep', versionAtStart)
  }
  const endVersions =
    (recording ?? eventLog) &&
    versions.onPackageVersion(({ name, version }) => {
      recording?.packageEvent('version', name, version)
      eventLog?.packageVersion(name, version)
    })

  function lifecycle(kind: 'game-detected' | 'game-exit', owGameId: string, value?: unknown) {
    trace?.lifecycle(kind, owGameId)
    shapes?.observe({ channel: kind, owGameId, scope: 'lifecycle', key: kind, value })
  }

  return {
    /** Logs everything that the package emits, heard or not. Undefined if that isn't wanted. */
    tap: (gep: GameEventPackage) => eventLog && tapGepEmit(gep, eventLog),
    /** The package, with a log of the calls that register features. */
    withLoggedCalls: (gep: GameEventPackage) => (eventLog ? loggedGepCalls(gep, eventLog) : gep),

    gameDetected(owGameId: string, isSupported: boolean, name?: string) {
      recording?.gameDetected(owGameId, isSupported, name)
      lifecycle('game-detected', owGameId, { supported: isSupported })
    },
    gameExit(owGameId: string) {
      recording?.gameExit(owGameId)
      lifecycle('game-exit', owGameId)
      shapes?.summarise(owGameId)
      log.gameEnded()
    },
    features: (owGameId: string, outcome: FeatureOutcome) => recording?.features(owGameId, outcome),
    elevated: (owGameId: string) => recording?.elevatedPrivilegesRequired(owGameId),
    error: (owGameId: string, error: unknown) => recording?.gepError(owGameId, error),

    /** Every event and info, as it came. */
    payload: (channel: Channel, owGameId: string, payload: unknown) => recording?.arrival(channel, owGameId, payload),
    unreadable(channel: Channel, owGameId: string, details: readonly unknown[]) {
      log.unreadable(channel, details)
      const shape = { channel, owGameId, scope: 'unexpected', key: `args-${details.length}` }
      shapes?.observe({ ...shape, value: redact(details) })
    },
    /** Returns the number by which `marker` names this arrival; 0 without a trace. */
    arrival(channel: Channel, owGameId: string, arrival: Arrival): number {
      log.readable(channel, owGameId, arrival)
      const { scope, key } = arrival
      const value = isWithheldScope(scope) ? '[withheld]' : redactArrival(arrival)
      shapes?.observe({ channel, owGameId, scope, key, value })
      return trace?.arrival(channel, owGameId, { scope, key, value }) ?? 0
    },
    marker: (marker: Parameters<GepOffsetTrace['marker']>[0]) => trace?.marker(marker),
    clipWindow: (clip: ClipWindowRecord) => trace?.capture(clip),

    close() {
      endVersions?.()
      shapes?.close()
      trace?.close()
      recording?.close()
      eventLog?.close()
    },
  }
}
