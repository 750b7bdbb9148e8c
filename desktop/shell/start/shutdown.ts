/*
 * Ends the program's services in two stages. `stopAllServices` calls each stop in turn without
 * waiting for any result, while `releaseHandles` waits, for a limited time, for child programs to
 * end. Services that were never started are skipped, and failures are logged instead of thrown, so
 * the caller can carry on with its exit.
 */
import { setTimeout as delay } from 'node:timers/promises'
import type { Neighbours } from '../neighbours.ts'
import type { BackgroundRun } from '../window/background-run.ts'

const RELEASE_LIMIT_MS = 8000

/** Ends every service, in the order in which they lean on each other. */
export function stopAllServices(neighbours: Neighbours, backgroundRun: BackgroundRun): void {
  const steps = [
    () => neighbours.hotkeys?.stop(),
    () => neighbours.gameMonitor?.stop(),
    () => neighbours.discord?.stop(),
    () => neighbours.nowPlaying?.stop(),
    () => neighbours.packageWatchdog?.stop(),
    () => neighbours.gameEvents?.stop(),
    () => neighbours.overlay?.stop(),
    () => neighbours.vods?.stop(),
    () => neighbours.obs?.stop(),
    () => neighbours.captureBanners?.close(),
    () => neighbours.snipOverlay?.close(),
    () => neighbours.facecam?.stop(),
    () => neighbours.voiceClip?.stop(),
    () => neighbours.library?.stop(),
    () => backgroundRun.stopTray(),
  ]
  for (const stop of steps) {
    // Each step has its own try, so one that throws doesn't keep the later ones from running.
    try {
      stop()
    } catch (error) {
      console.warn('[shutdown] a service did not stop cleanly', error)
    }
  }
  delete neighbours.vods
}

/** Waits until no child program holds a file any more, so that the program can be replaced or started anew. */
export async function releaseHandles(neighbours: Neighbours): Promise<void> {
  try {
    // These begin to stop together and are awaited only at the end, so the kills and the flush
    // below go on meanwhile.
    const stopped = Promise.all([
      neighbours.sidecar?.stopAndWait(),
      neighbours.padMonitor?.stopAndWait(),
      neighbours.recorder?.shutdown(),
    ])
    neighbours.mediaJobs?.killAll()
    neighbours.speech?.stopAll()
    await neighbours.manifests?.flush()
    // The limit counts from the end of the flush, and its timer alone doesn't keep the process
    // alive.
    await Promise.race([stopped, delay(RELEASE_LIMIT_MS, undefined, { ref: false })])
  } catch (error) {
    console.warn('[shutdown] releasing the install dir handles failed', error)
  }
}
