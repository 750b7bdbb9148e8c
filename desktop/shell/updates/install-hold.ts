import type { InstallHold } from './updater.ts'

/** Finds out what a forced install would interrupt. */
export function createInstallHold({
  isPlaying,
  isWorking,
  isConsentOpen,
}: {
  isPlaying: () => boolean
  /** Something is being captured, rendered or written. */
  isWorking: () => boolean
  isConsentOpen: () => boolean
}): () => InstallHold | undefined {
  return () => {
    if (isPlaying()) return 'game'
    if (isWorking()) return 'busy'
    return isConsentOpen() ? 'terms' : undefined
  }
}
