import type { Neighbours } from '../neighbours.ts'
import type { InstallHold } from './updater.ts'

/** What a forced install would tear the player out of. */
export function createInstallHold({
  neighbours,
  isGameInFront,
  isMediaJobRunning,
  isConsentOpen,
}: {
  neighbours: Pick<Neighbours, 'overlay' | 'sidecar' | 'recorder' | 'captureActions' | 'speech' | 'vods'>
  isGameInFront: () => boolean
  isMediaJobRunning: () => boolean
  isConsentOpen: () => boolean
}): () => InstallHold | undefined {
  const isPlaying = () =>
    neighbours.overlay?.getActiveGameProcess() !== undefined ||
    (isGameInFront() && neighbours.sidecar?.isAvailable()) ||
    neighbours.recorder?.isBufferArmed()
  const isWorking = () =>
    neighbours.captureActions?.isBusy() ||
    isMediaJobRunning() ||
    neighbours.speech?.isRunning() ||
    neighbours.vods?.isJournaling()

  return () => {
    if (isPlaying()) return 'game'
    if (isWorking()) return 'busy'
    return isConsentOpen() ? 'terms' : undefined
  }
}
