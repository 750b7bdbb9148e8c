import { messageOf } from '../../../shared/message-of.ts'
import type { ListeningModels } from './listening-models.ts'

/**
 * Fetches what finds the social moments of a stream. The first model is enough to begin; the second is large, and not
 * every build has it.
 */
export interface SocialModelDownloader {
  /** Does nothing while a download is running. `onStage` is called after each of the models. */
  ensure(onStage: () => void, onFailure: (error: unknown) => void): void
  stop(): void
}

const wantedModels = ({ isNamed }: Pick<ListeningModels, 'isNamed'>) =>
  (['classifier', 'laughter'] as const).filter((name) => name === 'classifier' || isNamed(name))

/** How much they are in all. */
export const socialModelBytes = (models: Pick<ListeningModels, 'isNamed' | 'bytesOf'>): number =>
  wantedModels(models).reduce((sum, name) => sum + models.bytesOf(name), 0)

export function createSocialModelDownloader(
  models: ListeningModels,
  log: (message: string) => void,
): SocialModelDownloader {
  let running: AbortController | undefined

  async function download({ signal }: AbortController, onStage: () => void) {
    for (const name of wantedModels(models)) {
      await models.ensure([name], { signal, onDownload: (file) => log(`downloading ${file}`) })
      if (signal.aborted) return
      onStage()
    }
  }

  return {
    ensure(onStage, onFailure) {
      if (running) return
      const run = new AbortController()
      running = run
      download(run, onStage)
        .catch((error: unknown) => {
          if (run.signal.aborted) return
          log(`social models not downloaded: ${messageOf(error)}`)
          onFailure(error)
        })
        .finally(() => {
          if (running === run) running = undefined
        })
    },
    stop() {
      running?.abort()
      running = undefined
    },
  }
}
