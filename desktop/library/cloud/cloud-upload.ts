import { randomBytes } from 'node:crypto'
import { rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { z } from 'zod'
import { defined } from '../../../shared/defined.ts'
import { writePoster } from '../../media/clips/clip-jobs.ts'
import { readDuration } from '../../media/clips/video-duration.ts'
import { sendFile, type OnSent, type OutgoingFile } from '../../service/send-file.ts'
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

/** What must be left of an address's life once a companion has been sent. */
const SPARE_MS = 120_000
const EXCERPT = 400

const known = z.object({ alreadyInLibrary: z.string() })
const newUpload = z.object({
  uploadId: z.string().min(1),
  uploadUrl: z.string().min(1),
  contentType: z.string().min(1),
  urlExpiresAt: z.string().optional().catch(undefined),
  expiresAt: z.string().optional().catch(undefined),
  companionUploadUrls: z.record(z.string(), z.string()).catch({}),
  posterUploadUrl: z.string().optional().catch(undefined),
})
type Ticket = z.infer<typeof newUpload>
/** Null when it is neither. */
const announced = z.union([known, newUpload]).nullable().catch(null)
const committed = z.object({ cloudClipId: z.string() })

interface Measured<File> {
  file: File
  size: number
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

  const announce = (
    upload: CloudUpload,
    size: number,
    posterSize: number,
    companions: readonly Measured<Companion>[],
    signal: AbortSignal | undefined,
  ) => {
    const { fileName: filename, contentType, contentHash, replacesCloudClipId, render } = upload
    const sent = companions.map(({ file: { filePath: _, ...companion }, size: sizeBytes }) =>
      defined({ ...companion, sizeBytes }),
    )
    const body = defined({
      filename,
      contentType,
      sizeBytes: size,
      posterSizeBytes: posterSize || undefined,
      contentHash,
      replacesCloudClipId,
      render,
      // An empty list tells the service to drop the old clip's.
      companions: sent.length > 0 || replacesCloudClipId ? sent : undefined,
    })
    const options = { answer: announced, signal, excerpt: EXCERPT }
    return announceInTurn(unlessAborted(signal, () => api.call('POST /api/cloud-clips/presign', { body }, options)))
  }

  /** Companions go in order for as long as the addresses given out for them surely last. */
  async function sendCompanions(
    ticket: Ticket,
    companions: readonly Measured<Companion>[],
    bytesPerMs: number,
    { signal, onBytes }: { signal: AbortSignal | undefined; onBytes: (sent: number) => void },
  ) {
    const ends = [ticket.urlExpiresAt, ticket.expiresAt].map((time) => Date.parse(time ?? '')).filter(Number.isFinite)
    let before = 0
    for (const { file, size } of companions) {
      if (ends.length > 0 && bytesPerMs > 0 && now() + size / bytesPerMs + SPARE_MS > Math.min(...ends)) {
        console.warn('[cloud-upload] no time left to send a companion file before the upload expires; kept without it')
        return
      }
      const url = ticket.companionUploadUrls[file.kind] ?? ''
      const outgoing = { path: file.filePath, size, contentType: 'video/mp4' }
      const { ok } = await sendFile(url, outgoing, { signal, onSent: (sent) => onBytes(before + sent) })
      if (signal?.aborted) return
      if (!ok) console.warn('[cloud-upload] a companion file did not upload')
      before += size
    }
  }

  async function transfer(
    ticket: Ticket,
    clip: OutgoingFile,
    poster: Measured<string>,
    companions: readonly Measured<Companion>[],
    { signal, onSent }: UploadControls,
  ) {
    const awaited = companions.filter(({ file }) => ticket.companionUploadUrls[file.kind])
    const total = awaited.reduce((sum, { size }) => sum + size, clip.size)
    const startedAt = now()
    const sent = await sendFile(ticket.uploadUrl, clip, { signal, onSent: (bytes) => onSent?.(bytes, total) })
    if (!sent.ok) return sent
    const bytesPerMs = clip.size / Math.max(1, now() - startedAt)
    if (ticket.posterUploadUrl && poster.size > 0)
      await sendFile(
        ticket.posterUploadUrl,
        { path: poster.file, size: poster.size, contentType: 'image/jpeg' },
        { signal },
      )
    await sendCompanions(ticket, awaited, bytesPerMs, {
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
    const options = { answer: committed, signal, excerpt: EXCERPT }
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
      const there = companions.filter((companion) => companion.size > 0)
      const poster = await makePoster(upload, signal)
      try {
        const place = await announce(upload, size, poster.size, there, signal)
        if (!place.ok) return { ...place, phase: 'presign' }
        if (!place.body) return { ...failed('Malformed presign response'), phase: 'presign' }
        if ('alreadyInLibrary' in place.body)
          return { ok: true, status: place.status, cloudClipId: place.body.alreadyInLibrary, alreadyInLibrary: true }

        const { uploadId, contentType } = place.body
        const clip = { path: upload.filePath, size, contentType }
        const sent = await transfer(place.body, clip, poster, there, controls)
        const answer = sent.ok ? await commit(upload, uploadId, signal) : sent
        if (answer.ok) return { ok: true, status: answer.status, cloudClipId: answer.body.cloudClipId }
        cancel(uploadId)
        return { ...answer, phase: sent.ok ? 'commit' : 'transfer' }
      } finally {
        await rm(poster.file, { force: true }).catch(() => {}) // the system clears its folder
      }
    },
  }
}
