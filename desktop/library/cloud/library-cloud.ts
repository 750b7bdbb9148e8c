/*
 * Builds the cloud side of the clip library from the local core and the service, and connects its
 * parts. Records, uploads and transfers are created once and handed to all parts that need them,
 * so these work on the same instances. The cloud copies come next, because the handlers and the
 * clip posts are built on them. The result is the copies themselves and the handlers that stand in
 * front of the rest.
 */
import type { ScreenshotRecord, UploadProgress } from '../../../shared/records/library.ts'
import type { OnSent } from '../../service/send-file.ts'
import type { ServiceApi } from '../../service/service-api.ts'
import { createNewClips } from '../edits/new-clips.ts'
import type { LocalCore } from '../library-core.ts'
import type { ProcessingJobs } from '../list/processing.ts'
import type { KeptOriginals } from '../rewrites/kept-originals.ts'
import { createClipPosts } from './clip-posts.ts'
import { createClipTransfers } from './clip-transfers.ts'
import { createClipCloud, type ClipCloud } from './cloud-copies.ts'
import { createCloudRecords } from './cloud-records.ts'
import { createCloudUploads } from './cloud-upload.ts'
import { createCloudDownloads } from './downloads.ts'
import { createFeedPosts } from './feed-posts.ts'
import { createFetchCompanions } from './fetch-companions.ts'
import { createFileUploads } from './file-uploads.ts'
import { createTransferHandlers, type TransferHandlers } from './transfer-handlers.ts'

export interface LibraryCloudParts {
  service: ServiceApi
  onUploadProgress: (progress: UploadProgress) => void
  userData: string
  originals: KeptOriginals
  processing: ProcessingJobs
  listScreenshots: () => Promise<readonly ScreenshotRecord[]>
}

/** All that goes between the clip library and the service. */
export function createLibraryCloud(
  core: LocalCore,
  parts: LibraryCloudParts,
): { copies: ClipCloud; handlers: TransferHandlers } {
  const { service: api, onUploadProgress, userData, originals, processing, listScreenshots } = parts
  const { clips, ffmpegPath, ledger, now, tempFolder } = core
  const records = createCloudRecords(api)
  const uploads = createCloudUploads({ api, ffmpegPath, tempFolder, now })
  // One instance serves both the cloud copies and the clip posts, so the two see the same
  // transfers.
  const transfers = createClipTransfers(core, processing, api.session)
  // Binds an id first and returns the callback that a sending file reports to. The id is a clip's
  // or a screenshot's, or the key of a picked file, and listeners receive each of them as clipId.
  const onProgress =
    (clipId: string): OnSent =>
    (sent, total) =>
      onUploadProgress({ clipId, sent, total })

  // The same list in the form of an object, which the file uploads and the clip posts expect.
  const screenshots = { list: listScreenshots }
  const cloud = createClipCloud(core, {
    isSignedIn: api.isSignedIn,
    listScreenshots,
    originals,
    records,
    transfers,
    uploads,
    onProgress,
  })
  return {
    copies: cloud,
    handlers: createTransferHandlers({
      clips,
      ledger,
      cloud,
      downloads: createCloudDownloads(core, {
        newClips: createNewClips(core, originals),
        fetchCompanions: createFetchCompanions(core, originals, records),
        originals,
        records,
        userData,
        isSignedIn: api.isSignedIn,
      }),
      files: createFileUploads(core, { session: api.session, records, uploads, screenshots, onProgress }),
      posts: createClipPosts(core, {
        cloud,
        posts: createFeedPosts(api),
        transfers,
        screenshots,
        onProgress,
      }),
      // Reads the list anew on each call, so a screenshot that is no longer listed gives undefined
      // instead of an old path.
      screenshotPath: async (id) => (await listScreenshots()).find((each) => each.id === id)?.filePath,
    }),
  }
}
