/*
 * Answers the page's calls that concern the cloud: posting, uploading, downloading, settling and
 * forgetting copies. Values from the page are converted by helpers such as `text` and `number`
 * before they go on to the part that does the work, so most handlers are a single call. Those with
 * logic of their own translate between cloud ids, file paths and clip ids: the ledger gives the
 * paths linked to a copy, and the clip cache tells whether a path belongs to a clip.
 */
import { randomUUID } from 'node:crypto'
import type { Handlers } from '../../../shared/bridge/define.ts'
import type { media } from '../../../shared/bridge/media.ts'
import { defined } from '../../../shared/defined.ts'
import type { PostGame } from '../../../shared/records/library.ts'
import type { ClipCache } from '../list/clip-cache.ts'
import { number, optionalText, text } from '../page-values.ts'
import type { ClipPosts } from './clip-posts.ts'
import type { ClipCloud } from './cloud-copies.ts'
import { fileChangedSince, type CloudLedger } from './cloud-ledger.ts'
import type { CloudDownloads } from './downloads.ts'
import type { FileUploads } from './file-uploads.ts'

/** The operations that speak with the service. */
export type TransferHandlers = Pick<
  Handlers<typeof media>,
  | 'uploadScreenshot'
  | 'uploadClip'
  | 'stageClipUpload'
  | 'publishStagedClip'
  | 'abandonStagedClip'
  | 'uploadClipToCloud'
  | 'importClipToCloud'
  | 'uploadScreenshotToCloud'
  | 'uploadPickedFileToCloud'
  | 'cancelPickedUpload'
  | 'settleCloudCopy'
  | 'settleCloudClip'
  | 'pullCloudClip'
  | 'downloadSharedClips'
  | 'downloadCloudClips'
  | 'awaitCloudHeal'
  | 'findCloudCopy'
  | 'forgetCloudCopy'
>

const filledText = (value: unknown) => (typeof value === 'string' && value !== '' ? value : undefined)

/** Null posts without a game; undefined leaves the choice to the library. */
function postGame(value: unknown): PostGame | null | undefined {
  // Must come before the next check: `typeof null` is 'object' as well, so null would get through
  // and the destructuring would throw.
  if (value === null) return null
  if (typeof value !== 'object') return undefined
  const { gameName, externalGameId } = value as Readonly<Record<string, unknown>>
  // An object without a usable name still counts as a choice: `{ gameName: 5 }` gives an object
  // and not undefined, and for that `gameOfPost` doesn't fall back on the clip's own game.
  return defined({ gameName: filledText(gameName), externalGameId: filledText(externalGameId) })
}

/**
 * The order of the parameters matters, because `uploadClip` and `publishStagedClip` spread their
 * remaining arguments into this call. Calls without a request key get a fresh one each.
 */
const postTexts = (caption: unknown, title: unknown, posterSeconds: unknown, game: unknown, requestKey: unknown) => ({
  caption: text(caption),
  title: optionalText(title),
  posterSeconds: number(posterSeconds),
  game: postGame(game),
  requestKey: text(requestKey) || randomUUID(),
})

export interface TransferHandlersParts {
  clips: ClipCache
  ledger: CloudLedger
  cloud: ClipCloud
  downloads: CloudDownloads
  files: FileUploads
  posts: ClipPosts
  /** The path of a screenshot. */
  screenshotPath: (id: string) => Promise<string | undefined>
}

export function createTransferHandlers(parts: TransferHandlersParts): TransferHandlers {
  const { clips, cloud, downloads, files, ledger, posts, screenshotPath } = parts
  // One copy can have several files, since the link search lets equal screenshots share a row.
  // Callers must expect more than one link.
  const linksTo = (cloudClipId: string | undefined) => ledger.links().filter((link) => link.cloudClipId === cloudClipId)

  return {
    uploadScreenshot: (filePath, caption, game, requestKey) =>
      posts.uploadScreenshot(text(filePath), postTexts(caption, undefined, undefined, game, requestKey)),
    uploadClip: (filePath, ...texts) => posts.uploadClip(text(filePath), postTexts(...texts)),
    stageClipUpload: (id) => posts.stage(text(id)),
    publishStagedClip: (uploadId, ...texts) => posts.publish(text(uploadId), postTexts(...texts)),
    abandonStagedClip: (clipId, uploadId) => posts.abandon(text(clipId), optionalText(uploadId)),
    uploadClipToCloud: (id) => cloud.uploadClip(text(id)),
    importClipToCloud: (id) => cloud.importClip(text(id)),
    uploadScreenshotToCloud: (id) => files.uploadScreenshot(text(id)),
    uploadPickedFileToCloud: (filePath, key, durationSec) =>
      files.uploadPicked(text(filePath), text(key), number(durationSec) || undefined),
    cancelPickedUpload: (key) => files.cancelPicked(text(key)),
    settleCloudCopy: (id) => cloud.settle(text(id)),
    async settleCloudClip(id) {
      const cloudClipId = text(id)
      const links = linksTo(cloudClipId)
      // A file that is unchanged since it was linked is preferred: if the first of two links has
      // changed, the second is taken. When all have changed, the first one serves.
      const { path = '' } = links.find((link) => !fileChangedSince(link.path, link)) ?? links[0] ?? {}
      const clip = clips.findByPath(path)
      if (clip) return cloud.settleAfterUpload(clip.id)
      // A path that is no clip may be a screenshot's. If that has nothing to settle either, the
      // copy counts as done.
      return (await files.settleScreenshot(path)) ?? { ok: true, status: 200, cloudClipId }
    },
    async pullCloudClip(cloudClipId) {
      const download = await downloads.download(text(cloudClipId))
      // Success needs both a finished download and a clip in the cache at its path; the answer
      // doesn't tell which of them was missing.
      const clipId = download.ok ? clips.findByPath(download.path)?.id : undefined
      return clipId ? { ok: true, clipId } : { ok: false }
    },
    // Only a plain "false" lists without fetching.
    downloadSharedClips: (wanted) => downloads.pullShared(wanted !== false, cloud.linkKnownCopies),
    async downloadCloudClips(ids) {
      const results = []
      // One at a time, so the results stand in the order of the ids. Anything but a list gives an
      // empty answer.
      for (const id of Array.isArray(ids) ? ids : []) results.push(await downloads.download(text(id)))
      return results
    },
    awaitCloudHeal: () => cloud.healed(),
    findCloudCopy: (id) => cloud.findCopy(text(id)),
    async forgetCloudCopy(id) {
      const clip = clips.find(text(id))
      if (clip) return cloud.forgetCopy(clip)
      const path = await screenshotPath(text(id))
      // `linksTo` returns a list of its own, so unlinking can't disturb the loop. Equal
      // screenshots that share the copy lose their links together.
      for (const link of linksTo(ledger.linkOf(path ?? '')?.cloudClipId)) await ledger.unlink(link.path)
    },
  }
}
