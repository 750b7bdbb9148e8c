/*
 * Uploads two kinds of files to the cloud library through the same uploader: screenshots that the
 * library knows, and files the player picked from anywhere. A screenshot is found by its id, sent,
 * and then linked to its copy in the ledger, provided that file and account stayed the same
 * meanwhile. A picked file is known only by the caller's key, which serves for its progress and
 * for cancelling, and it gets no link. Both kinds stop when the session's signal aborts.
 */
import { existsSync } from 'node:fs'
import { stat } from 'node:fs/promises'
import { basename, isAbsolute } from 'node:path'
import { contentTypeOf, uploadTypeOf } from '../../../shared/content-types.ts'
import { defined } from '../../../shared/defined.ts'
import { clampTitle } from '../../../shared/moments.ts'
import { FILE_NOT_FOUND, type ScreenshotRecord, type UploadResult } from '../../../shared/records/library.ts'
import { createSharedTasks } from '../../../shared/shared-tasks.ts'
import { fingerprint } from '../../files/file-print.ts'
import { hashFile } from '../../files/hash-file.ts'
import type { OnSent } from '../../service/send-file.ts'
import { aborted, failed } from '../../service/service-api.ts'
import type { LibraryCore } from '../library-core.ts'
import { gameNameOf, hashForUpload } from './clip-upload.ts'
import type { CloudRecords } from './cloud-records.ts'
import type { CloudUploads } from './cloud-upload.ts'

/** Screenshots, and files that the player picked anywhere, on their way into the cloud library. */
export interface FileUploads {
  uploadScreenshot(id: string): Promise<UploadResult>
  /** Makes sure that a screenshot's copy shows what its file does. Nothing when no screenshot has this path. */
  settleScreenshot(path: string): Promise<UploadResult | undefined>
  /** `key` names the upload for its progress and for `cancelPicked`. */
  uploadPicked(filePath: string, key: string, durationSec: number | undefined): Promise<UploadResult>
  cancelPicked(key: string): void
}

export interface FileUploadsParts {
  /**
   * A function, because each upload takes the signal that is current when it begins.
   */
  session: () => AbortSignal
  records: CloudRecords
  uploads: CloudUploads
  screenshots: { list(): Promise<readonly ScreenshotRecord[]> }
  onProgress: (id: string) => OnSent
}

export function createFileUploads(
  { access, ledger }: Pick<LibraryCore, 'access' | 'ledger'>,
  parts: FileUploadsParts,
): FileUploads {
  const { records, screenshots, session, uploads, onProgress } = parts
  const running = createSharedTasks<UploadResult>()
  const picked = new Map<string, AbortController>()

  const findScreenshot = async (id: string) => (await screenshots.list()).find((each) => each.id === id)

  async function sendScreenshot(id: string): Promise<UploadResult> {
    const signal = session()
    const screenshot = await findScreenshot(id)
    const filePath = screenshot?.filePath ?? ''
    // An unknown id leaves the path empty and ends here, as do a path the library may not touch
    // and a file that has been deleted.
    if (!screenshot || !(await access.isAllowed(filePath)) || !existsSync(filePath)) return failed(FILE_NOT_FOUND)
    const { capturedAt, game, title } = screenshot
    // Starts before the upload and is asked after it, so that a copy made under one account is not
    // linked under another.
    const isSameAccount = ledger.watchAccount()
    // Taken before the file is hashed and sent, so that a change at any point from here on shows
    // in the comparison below.
    const before = fingerprint(filePath)
    const result = await uploads.upload(
      {
        filePath,
        fileName: basename(filePath),
        contentType: contentTypeOf(filePath),
        contentHash: await hashForUpload(filePath, signal),
        durationSec: 0,
        capturedAt,
        gameName: gameNameOf(screenshot),
        title: title ? clampTitle(title) : undefined,
        origin: 'DESKTOP_UPLOAD',
        render: false,
      },
      { signal, onSent: onProgress(id) },
    )
    if (!result.ok) {
      const { phase, status, message } = result
      // An upload cut off by the end of the session is expected and goes unlogged.
      if (!signal.aborted)
        console.warn('[media] cloud screenshot upload failed', { screenshotId: id, phase, status, message })
      return defined(result)
    }
    const now = fingerprint(filePath)
    // Linking now would present the copy as equal to a file it does not show. A file of the same
    // size but with a new modification time counts as changed, and so does one that has vanished.
    if (!now || now.size !== before?.size || now.mtimeMs !== before.mtimeMs) return failed('changed-while-sending')
    if (isSameAccount()) await ledger.link(filePath, result.cloudClipId)
    // The player may have assigned another game during the upload, which was sent with the old
    // one. The list is read again for this, and the correction is not waited for.
    const latest = await findScreenshot(id)
    if (latest && latest.game !== game) void records.setGame(result.cloudClipId, gameNameOf(latest))
    return result
  }

  async function sendPicked(filePath: string, contentType: string, key: string, durationSec = 0, signal: AbortSignal) {
    // A hash that fails for a reason other than an abort does not stop the upload; it goes on
    // without one.
    const contentHash = await hashFile(filePath, signal).catch((error: unknown) => {
      if (!signal.aborted) console.warn('[media] could not hash the picked file', error)
      return undefined
    })
    if (signal.aborted) return aborted()
    const file = { filePath, fileName: basename(filePath), contentType, contentHash, durationSec }
    const result = await uploads.upload(
      { ...file, origin: 'WEB_UPLOAD', render: false },
      { signal, onSent: onProgress(key) },
    )
    if (!result.ok && !signal.aborted) {
      const { phase, status, message } = result
      console.warn('[media] picked file upload failed', { phase, status, message })
    }
    return defined(result)
  }

  const uploadScreenshot = (id: string) => running.share(id, () => sendScreenshot(id))

  return {
    uploadScreenshot,
    async settleScreenshot(path) {
      const screenshot = (await screenshots.list()).find(({ filePath }) => filePath === path)
      if (!screenshot) return undefined
      const { id, cloudClipId } = screenshot
      // A screenshot that is still listed with a copy needs no request. One whose file has changed
      // is listed without an id and is sent again.
      return cloudClipId ? { ok: true, status: 200, cloudClipId } : uploadScreenshot(id)
    },
    async uploadPicked(filePath, key, durationSec) {
      // Read before the first wait, so that the upload stays bound to the session in which it was
      // asked for.
      const player = session()
      const contentType = uploadTypeOf(filePath)
      // Decided from the path alone, before the disk is touched. The phase is the one an
      // uploader's refusal would bear, so callers see one form of answer.
      if (!contentType || !isAbsolute(filePath)) return { ...failed('unsupported', 400), phase: 'presign' }
      const stats = await stat(filePath).catch(() => undefined)
      if (!stats?.isFile()) return failed(FILE_NOT_FOUND)
      // Nothing is awaited between this check and the entry below, so two calls with one key
      // cannot both pass.
      if (picked.has(key)) return failed('already sending', 409)
      const abort = new AbortController()
      picked.set(key, abort)
      try {
        // Either the player's cancel or the end of the session stops the upload.
        return await sendPicked(filePath, contentType, key, durationSec, AbortSignal.any([abort.signal, player]))
      } finally {
        // Runs on success, failure and abort alike; otherwise the key would be refused with 409
        // from then on.
        picked.delete(key)
      }
    },
    cancelPicked: (key) => picked.get(key)?.abort(),
  }
}
