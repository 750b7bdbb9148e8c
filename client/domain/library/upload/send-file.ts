/*
 * Uploads one file to the player's cloud library and tells by a status how that ended. The desktop
 * host is tried first. Without a host, or when it finds no path for the file, the page does the
 * work: it hashes the file, announces it, puts the bytes at the address it is given and commits
 * the upload. The abort signal and the progress callback serve both ways, and so does the table
 * that turns HTTP statuses into refusals.
 */
import { promiseTimeout } from '@vueuse/core'
import type { UploadResult } from '../../../../shared/records/library.ts'
import type { CloudClip, SentClip } from '../../../../shared/service/clips.ts'
import { getBridge } from '../../../core/build.ts'
import { ask } from '../../../core/service/ask.ts'
import { fetchWithProgress } from '../../../core/service/fetch-with-progress.ts'
import { failureText, httpStatusOf, isRateLimited, LONG_TIMEOUT_MS } from '../../../core/service/http.ts'
import { retryOnceWhenLost } from '../../../core/service/quiet.ts'
import { CLIP, useCloudClipApi } from '../../cloud/cloud-clip-api.ts'
import {
  contentHash,
  dropStagedUpload,
  UPLOAD_COMMIT_PAUSE_MS,
  UPLOAD_COMMIT_RETRIES,
  uploadFileName,
  uploadMediaType,
  uploadOrigin,
} from './upload-files.ts'

type UploadPhase = 'presign' | 'transfer' | 'commit'

export type WebUpload =
  | { status: 'uploaded'; clip: CloudClip }
  | { status: 'already-in-library'; cloudClipId: string }
  | { status: 'unsupported' | 'too-large' | 'no-room' | 'busy' | 'aborted' }
  | { status: 'failed'; phase: UploadPhase }

export interface UploadOptions {
  filename?: string | undefined
  title?: string | undefined
  /** ISO time. */
  capturedAt?: string | undefined
  durationSec?: number | undefined
  signal?: AbortSignal | undefined
  onProgress?: ((sent: number, total: number) => void) | undefined
}

/** The host's message for a file that isn't on the disk, such as a picture that was dragged from a web page. */
const NO_PATH = 'no path'

const refusals: Readonly<Record<number, 'unsupported' | 'too-large' | 'no-room' | 'busy'>> = {
  400: 'unsupported',
  413: 'too-large',
  507: 'no-room',
  429: 'busy',
}

/**
 * A 409 means "busy" only while the upload is being announced; at the commit it gives "failed",
 * without a log entry. Other statuses count the same in both phases: 413 is "too-large" either
 * way, and one that the table lacks is logged.
 */
export function presignFailureStatus(status: number, phase: UploadPhase, error: unknown = status): WebUpload {
  const known = status === 409 && phase === 'presign' ? 'busy' : refusals[status]
  if (known) return { status: known }
  if (status !== 409) console.error(`Cloud library upload failed at ${phase}:`, failureText(error))
  return { status: 'failed', phase }
}

/**
 * An error without an HTTP status counts as 0, which has no entry in the table and so ends as
 * "failed".
 */
const refused = (error: unknown, phase: UploadPhase) => presignFailureStatus(httpStatusOf(error) ?? 0, phase, error)

async function transfer(
  file: File,
  address: string,
  contentType: string,
  { signal, onProgress }: UploadOptions,
): Promise<'ok' | 'failed'> {
  const request = {
    method: 'PUT',
    headers: { 'Content-Type': contentType, 'x-amz-acl': 'public-read' },
    body: file,
    ...(signal && { signal }),
  }
  try {
    // Turns the share into bytes, the form in which the host reports too: 0.5 of a file of 8000
    // bytes is passed on as 4000 of 8000.
    const { ok } = await fetchWithProgress(address, request, (share) => onProgress?.(share * file.size, file.size))
    return ok ? 'ok' : 'failed'
  } catch {
    return 'failed' // an abort too: the signal tells
  }
}

/** The service may ask to wait a moment, so many times. */
async function commit(body: SentClip, signal: AbortSignal | undefined): Promise<WebUpload> {
  for (let retries = 0; ; retries += 1) {
    try {
      const clip = await retryOnceWhenLost(() =>
        ask('POST /api/cloud-clips/commit', { body }, { timeoutMs: LONG_TIMEOUT_MS, needs: CLIP }),
      )
      return { status: 'uploaded', clip }
    } catch (error) {
      // With two retries allowed, the third rate-limited answer ends the loop as "busy". Other
      // errors end it at once.
      if (!isRateLimited(error) || retries === UPLOAD_COMMIT_RETRIES) return refused(error, 'commit')
    }
    await promiseTimeout(UPLOAD_COMMIT_PAUSE_MS)
    // The player may have cancelled during the pause; the commit is then not tried again.
    if (signal?.aborted) return { status: 'aborted' }
  }
}

async function sendFromPage(file: File, contentType: string, options: UploadOptions): Promise<WebUpload> {
  const { filename, title, capturedAt, durationSec, signal } = options
  // May be undefined, as for large files; the upload then goes on without a hash.
  const hash = await contentHash(file)
  if (signal?.aborted) return { status: 'aborted' }

  const body = {
    filename: uploadFileName(filename || file.name || 'upload', contentType),
    contentType,
    sizeBytes: file.size,
    contentHash: hash,
  }
  const announced = await ask(
    'POST /api/cloud-clips/presign',
    { body },
    { timeoutMs: LONG_TIMEOUT_MS, needs: {} },
  ).catch((error: unknown) => refused(error, 'presign'))
  // Only a refusal, made by the catch above, has a status here; the service's own answer goes on.
  if ('status' in announced) return announced
  const { alreadyInLibrary, uploadId, uploadUrl } = announced
  if (alreadyInLibrary) return { status: 'already-in-library', cloudClipId: alreadyInLibrary }
  if (!uploadId || !uploadUrl || !announced.contentType) return { status: 'failed', phase: 'presign' }

  async function finish(id: string, address: string, type: string): Promise<WebUpload> {
    const outcome = signal?.aborted ? 'failed' : await transfer(file, address, type, options)
    // Asked before the outcome, since transfer reports an abort as "failed" as well.
    if (signal?.aborted) return { status: 'aborted' }
    if (outcome === 'failed') return { status: 'failed', phase: 'transfer' }
    return commit({ uploadId: id, origin: uploadOrigin(), contentHash: hash, title, capturedAt, durationSec }, signal)
  }
  const result = await finish(uploadId, uploadUrl, announced.contentType)
  // From the announcement on, whatever doesn't end in a stored clip drops the staged upload, an
  // abort included. Nobody waits for that, so the result isn't held up.
  if (result.status !== 'uploaded') void dropStagedUpload(uploadId)
  return result
}

async function resultOf(answer: UploadResult, signal: AbortSignal | undefined): Promise<WebUpload> {
  const { ok, alreadyInLibrary, cloudClipId, phase, status } = answer
  // Only an answer that isn't ok can count as aborted. If the cancelling came too late, the clip
  // has arrived and the caller has to learn of it.
  if (!ok && signal?.aborted) return { status: 'aborted' }
  if (ok && cloudClipId) {
    // When a new clip can't be fetched, its id is still passed on, with the status for a clip that
    // is already there.
    const clip = alreadyInLibrary ? null : await useCloudClipApi().get(cloudClipId)
    return clip ? { status: 'uploaded', clip } : { status: 'already-in-library', cloudClipId }
  }
  // Success without an id leaves no clip to name, so it counts as a failed commit.
  if (ok) return { status: 'failed', phase: 'commit' }
  if (phase === 'presign' || phase === 'commit') return presignFailureStatus(status, phase)
  console.error('Cloud library upload failed in the desktop shell:', answer.message)
  return { status: 'failed', phase: 'transfer' }
}

/** The host sends the file from the disk. Answers nothing when there is none to send. */
async function sendFromDisk(
  file: File,
  { durationSec, signal, onProgress }: UploadOptions,
): Promise<WebUpload | undefined> {
  const media = getBridge()?.media
  if (!media) return undefined
  // Made for this one upload: it picks out its progress events and names it when cancelling.
  const key = `picked:${crypto.randomUUID()}`
  // An error while cancelling is ignored, because the answer to the upload itself decides the
  // result.
  const cancel = () => void media.cancelPickedUpload(key).catch(() => {})
  // Listening starts before the upload does, so that no early progress is missed.
  const stopListening = media.onUploadProgress(({ clipId, sent, total }) => {
    if (clipId === key) onProgress?.(sent, total)
  })
  signal?.addEventListener('abort', cancel)
  try {
    const answer = await media.uploadPickedFileToCloud(file, key, durationSec)
    // Only a missing path gives undefined, on which the caller sends the file from the page. Any
    // other failure is final and isn't tried again that way.
    return answer.message === NO_PATH ? undefined : await resultOf(answer, signal)
  } catch (error) {
    console.error('Cloud library upload failed in the desktop shell:', failureText(error))
    return { status: 'failed', phase: 'transfer' }
  } finally {
    stopListening()
    signal?.removeEventListener('abort', cancel)
  }
}

/** Puts a file of this device into the player's cloud library. */
export async function uploadFileToCloud(file: File, options: UploadOptions = {}): Promise<WebUpload> {
  // A file name in the options goes before the file's own when the type has to be told from the
  // ending.
  const contentType = uploadMediaType({ name: options.filename || file.name, type: file.type })
  if (!contentType) return { status: 'unsupported' }
  if (options.signal?.aborted) return { status: 'aborted' }
  return (await sendFromDisk(file, options)) ?? sendFromPage(file, contentType, options)
}
