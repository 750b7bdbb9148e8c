/*
 * Puts together a classifier, a scan of recordings that can also run through the cloud, and the
 * queue that is given both. The caller's `isStreaming` goes to the cloud scan, the recording scan
 * and the queue alike, so all three judge by the same state. What comes back is the queue itself,
 * extended by the size of the local models and by a step for the start that may settle the search
 * mode.
 */
import { MODEL_RUNTIME_ADDRESS } from '../../shared/model-runtime.ts'
import { lacksModelRuntime } from '../media/listening/model-runtime.ts'
import { socialModelBytes } from '../media/listening/social-models.ts'
import { runCloudSocialScan } from '../streams/social/cloud-scan.ts'
import { createRecordingScan } from '../streams/social/recording-scan.ts'
import { createSocialScanQueue, type SocialScanQueueOptions } from '../streams/social/scan-queue.ts'
import { createSocialClassifier } from '../streams/social/social-classifier.ts'
import { createSocialScansApi } from '../streams/social/social-scans-api.ts'
import type { Host } from './host.ts'
import type { LibraryPart } from './library.ts'

/** Finds laughter, screams and talk in the recordings of streams. */
export function createSocialScans(
  { runtime, listeningModels: models, settings, texts }: Host,
  { vodIndex, ffmpegPath, service }: LibraryPart,
  { update, showProgress, isStreaming }: Pick<SocialScanQueueOptions, 'update' | 'showProgress' | 'isStreaming'>,
) {
  const classifier = createSocialClassifier(models)
  const api = createSocialScansApi(service)

  // Undefined means that nothing stands in the way. Otherwise the player gets a notice in their
  // own language, and the caller gets the reason as a fixed English sentence.
  function findObstacle() {
    if (!lacksModelRuntime()) return undefined
    const { cannotSearch, lacksRuntime } = texts().streams
    runtime.notices.show({
      title: cannotSearch,
      body: lacksRuntime,
      onClick: () => void runtime.system.openExternal(MODEL_RUNTIME_ADDRESS),
    })
    return `Windows lacks Microsoft's Visual C++ runtime: ${MODEL_RUNTIME_ADDRESS}`
  }
  const recordings = createRecordingScan({
    ffmpegPath,
    classifier,
    findObstacle,
    hearInCloud: (ffmpeg) =>
      runCloudSocialScan({ api, ffmpegPath: ffmpeg, tempFolder: runtime.app.folders.temp, isStreaming }),
    isStreaming,
  })
  const queue = createSocialScanQueue({
    index: vodIndex,
    update,
    showProgress,
    settings: settings.vodSettings,
    isStreaming,
    classifier,
    recordings,
  })

  return {
    ...queue,
    // Null, not 0, tells that the classifier is not offered on this computer.
    localBytes: () => (classifier.isOffered() ? socialModelBytes(models) : null),
    /** Players who have downloaded the models already are not asked whether to search here or in the cloud. */
    async adoptModels() {
      // A mode that is already set ends this at the first check, so it is never overwritten and
      // the models are not even looked for.
      if (!settings.vodSettings().socialScanMode && (await models.isThere('classifier')))
        await settings.setVodSettings({ socialScanMode: 'local' })
    },
  }
}
