import { randomBytes } from 'node:crypto'
import { rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { z } from 'zod'
import { defined } from '../../../shared/defined.ts'
import { writePoster } from '../../media/clips/clip-jobs.ts'
import { readDuration } from '../../media/clips/video-duration.ts'
import { sendFile, type OnSent } from '../../service/send-file.ts'
import {
  aborted,
  type Answer,
  failed,
  isLost,
  notSignedIn,
  reasonOf,
  type Failure,
  type ServiceApi,
} from '../../service/service-api.ts'
import { createPacedCalls } from './paced-calls.ts'

/** A file that belongs to a clip: the camera's recording, or the clip without the camera. */
export interface Companion {
  kind: 'CAMERA_TRACK' | 'CLEAN_TAKE'
  filePath: string
  contentHash?: string | undefined
  details?: string | undefined
}

/** What the service keeps with the file, each where it is known. */
interface CloudFacts {
  title?: string | undefined
  /** JSON. */
  manifest?: string | undefined
  capturedAt?: string | undefined
  gameName?: string | undefined
  robloxUniverseId?: string | undefined
  contentHash?: string | undefined
  /** The cloud clip whose file this one takes the place of. */
  replacesCloudClipId?: string | undefined
}

interface CloudUpload extends CloudFacts {
  filePath: string
  fileName: string
  contentType: string
  /** 0 when unknown. */
  durationSec: number
  /** A styled or captioned version of a clip. */
  render: boolean
  origin: 'DESKTOP_UPLOAD' | 'AUTO_CAPTURE' | 'STREAM_VOD' | 'WEB_UPLOAD'
  companions?: readonly Companion[]
}

type CloudUploadResult =
  | { ok: true; status: number; cloudClipId: string; alreadyInLibrary?: true }
  | (Failure & { phase?: 'presign' | 'transfer' | 'commit' })

interface UploadControls {
  signal?: AbortSignal | undefined
  onSent?: OnSent | undefined
}

/** An upload address must be valid for at least this much longer than its upload takes. */
const SPARE_MS = 120_000
const EXCERPT = 400

const alreadyThere = z.object({ alreadyInLibrary: z.string() })
const ticket = z.object({
  uploadId: z.string().min(1),
  uploadUrl: z.string().min(1),
  contentType: z.string().min(1),
  urlExpiresAt: z.string().optional().catch(undefined),
  expiresAt: z.string().optional().catch(undefined),
  companionUploadUrls: z.record(z.string(), z.string()).catch({}),
  posterUploadUrl: z.string().optional().catch(undefined),
})
/** The service's answer to an announced upload: where its files go, and until when. */
type Ticket = z.infer<typeof ticket>
/** Null for an answer in neither form. */
const announceAnswer = z.union([alreadyThere, ticket]).nullable().catch(null)
const commitAnswer = z.object({ cloudClipId: z.string() })

interface Measured<File> {
  file: File
  size: number
}

/** What is sent of a clip. The service must know all sizes before. */
interface Files {
  clip: Measured<string>
  /** Has the size 0 if none could be made. */
  poster: Measured<string>
  companions: readonly Measured<Companion>[]
}

const sizeOf = async (path: string) => (await stat(path).catch(() => undefined))?.size ?? 0

/** The player may have given up while the call waited for its turn. */
const unlessAborted =
  <Body>(signal: AbortSignal | undefined, call: () => Promise<Answer<Body>>) =>
  async () =>
    signal?.aborted ? aborted() : call()

export interface CloudUploads {
  /** Sends a file into the player's cloud library. */
  upload(upload: CloudUpload, controls?: UploadControls): Promise<CloudUploadResult>
  /** Tells the service that an announced upload will not come; does not wait for it. */
  cancel(uploadId: string): void
}

export function createCloudUploads({
  api,
  ffmpegPath,
  tempFolder,
  now,
}: {
  api: ServiceApi
  ffmpegPath: () => string | undefined
  tempFolder: string
  now: () => number
}): CloudUploads {
  const [announceInTurn, commitInTurn] = [createPacedCalls(), createPacedCalls()]
  const cancel = (uploadId: string) => void api.call('DELETE /api/posts/clip/staged/:uploadId', { uploadId })

  async function makePoster({ filePath, contentType, ...upload }: CloudUpload, signal: AbortSignal | undefined) {
    const ffmpeg = ffmpegPath()
    const file = join(tempFolder, `kestova-poster-${now()}-${randomBytes(4).toString('hex')}.jpg`)
    if (ffmpeg && !contentType.startsWith('image/')) {
      const durationSec = upload.durationSec || (await readDuration(filePath)) || 0
      // A clip without a poster is shown all the same.
      await writePoster(ffmpeg, { input: filePath, output: file, durationSec }, { signal }).catch(() => {})
    }
    return { file, size: await sizeOf(file) }
  }

  function announce(upload: CloudUpload, { clip, poster, companions }: Files, signal: AbortSignal | undefined) {
    const { fileName: filename, contentType, contentHash, replacesCloudClipId, render } = upload
    const sent = companions.map(({ file: { filePath: _, ...companion }, size: sizeBytes }) =>
      defined({ ...companion, sizeBytes }),
    )
    const body = defined({
      filename,
      contentType,
      sizeBytes: clip.size,
      posterSizeBytes: poster.size || undefined,
      contentHash,
      replacesCloudClipId,
      render,
      // An empty list tells the service to drop the old clip's.
      companions: sent.length > 0 || replacesCloudClipId ? sent : undefined,
    })
    const options = { answer: announceAnswer, signal, excerpt: EXCERPT }
    return announceInTurn(unlessAborted(signal, () => api.call('POST /api/cloud-clips/presign', { body }, options)))
  }

  /** Sends the companions one after another, and stops before the addresses given out for them expire. */
  async function sendCompanions(
    to: Ticket,
    companions: readonly Measured<Companion>[],
    bytesPerMs: number,
    { signal, onBytes }: { signal: AbortSignal | undefined; onBytes: (sent: number) => void },
  ) {
    const ends = [to.urlExpiresAt, to.expiresAt].map((time) => Date.parse(time ?? '')).filter(Number.isFinite)
    let before = 0
    for (const { file, size } of companions) {
      if (ends.length > 0 && bytesPerMs > 0 && now() + size / bytesPerMs + SPARE_MS > Math.min(...ends)) {
        console.warn('[cloud-upload] no time left to send a companion file before the upload expires; kept without it')
        return
      }
      const url = to.companionUploadUrls[file.kind] ?? ''
      const outgoing = { path: file.filePath, size, contentType: 'video/mp4' }
      const { ok } = await sendFile(url, outgoing, { signal, onSent: (sent) => onBytes(before + sent) })
      if (signal?.aborted) return
      if (!ok) console.warn('[cloud-upload] a companion file did not upload')
      before += size
    }
  }

  async function transfer(to: Ticket, { clip, poster, companions }: Files, { signal, onSent }: UploadControls) {
    const awaited = companions.filter(({ file }) => to.companionUploadUrls[file.kind])
    const total = awaited.reduce((sum, { size }) => sum + size, clip.size)
    const startedAt = now()
    const outgoing = { path: clip.file, size: clip.size, contentType: to.contentType }
    const sent = await sendFile(to.uploadUrl, outgoing, { signal, onSent: (bytes) => onSent?.(bytes, total) })
    if (!sent.ok) return sent
    const bytesPerMs = clip.size / Math.max(1, now() - startedAt)
    if (to.posterUploadUrl && poster.size > 0)
      await sendFile(
        to.posterUploadUrl,
        { path: poster.file, size: poster.size, contentType: 'image/jpeg' },
        { signal },
      )
    await sendCompanions(to, awaited, bytesPerMs, {
      signal,
      onBytes: (bytes) => onSent?.(clip.size + bytes, total),
    })
    return signal?.aborted ? aborted() : sent
  }

  async function commit(upload: CloudUpload, uploadId: string, signal: AbortSignal | undefined) {
    const { origin, render, replacesCloudClipId, title, manifest, capturedAt, gameName, robloxUniverseId } = upload
    const facts = { origin, render, replacesCloudClipId, title, manifest, capturedAt, gameName, robloxUniverseId }
    const durationSec = upload.durationSec > 0 ? upload.durationSec : undefined
    const body = defined({ uploadId, ...facts, durationSec, contentHash: upload.contentHash })
    const options = { answer: commitAnswer, signal, excerpt: EXCERPT }
    const send = () =>
      commitInTurn(unlessAborted(signal, () => api.call('POST /api/cloud-clips/commit', { body }, options)))
    const answer = await send()
    return isLost(answer) && !signal?.aborted ? send() : answer
  }

  return {
    cancel,
    async upload(upload, controls = {}) {
      const { signal } = controls
      if (!api.isSignedIn()) return notSignedIn()
      let size: number
      try {
        size = (await stat(upload.filePath)).size
      } catch (error) {
        return failed(reasonOf(error, 'read error'))
      }
      if (signal?.aborted) return aborted()
      const companions = await Promise.all(
        (upload.companions ?? []).map(async (file) => ({ file, size: await sizeOf(file.filePath) })),
      )
      const poster = await makePoster(upload, signal)
      const files = {
        clip: { file: upload.filePath, size },
        poster,
        companions: companions.filter((companion) => companion.size > 0),
      }
      try {
        const announced = await announce(upload, files, signal)
        if (!announced.ok) return { ...announced, phase: 'presign' }
        const { status, body } = announced
        if (!body) return { ...failed('Malformed presign response'), phase: 'presign' }
        if ('alreadyInLibrary' in body)
          return { ok: true, status, cloudClipId: body.alreadyInLibrary, alreadyInLibrary: true }

        const sent = await transfer(body, files, controls)
        const answer = sent.ok ? await commit(upload, body.uploadId, signal) : sent
        if (answer.ok) return { ok: true, status: answer.status, cloudClipId: answer.body.cloudClipId }
        cancel(body.uploadId)
        return { ...answer, phase: sent.ok ? 'commit' : 'transfer' }
      } finally {
        await rm(poster.file, { force: true }).catch(() => {}) // the system clears its folder
      }
    },
  }
}
