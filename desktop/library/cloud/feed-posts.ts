import { stat } from 'node:fs/promises'
import { z } from 'zod'
import { defined } from '../../../shared/defined.ts'
import type { PostGame, UploadResult } from '../../../shared/records/library.ts'
import { fileForm, type FormFile } from '../../service/file-form.ts'
import { sendFile, type OnSent } from '../../service/send-file.ts'
import { apiPath, failed, isLost, reasonOf, type Answer, type ServiceApi } from '../../service/service-api.ts'
import type { GameEvent } from './game-event.ts'

export interface PostDetails extends PostGame, Partial<GameEvent> {
  /** By which the service knows a request that is repeated: it makes one post for each. */
  requestKey: string
  caption: string
  title?: string | undefined
  /** The frame that stands for the clip. */
  posterSeconds?: number | undefined
  robloxUniverseId?: string | undefined
  cloudClipId?: string | undefined
}

/** The player's posts in the feed. */
export interface FeedPosts {
  postScreenshot(path: string, details: PostDetails): Promise<UploadResult>
  postClip(file: FormFile, details: PostDetails): Promise<UploadResult>
  /** Sends a clip's file ahead, for a post that is still being written. */
  stage(file: FormFile, controls: { signal: AbortSignal; onSent: OnSent }): Promise<UploadResult>
  publish(uploadId: string, details: PostDetails): Promise<UploadResult>
  /** Does not wait for the service. */
  cancel(uploadId: string): void
}

const MAX_POSTER_SECONDS = 36_000

const ticketAnswer = z.object({
  uploadId: z.string().min(1),
  uploadUrl: z.string().min(1),
  contentType: z.string().min(1),
  expiresAt: z.string().optional().catch(undefined),
})

const posterTime = (seconds = Number.NaN) =>
  Number.isFinite(seconds) ? Math.round(Math.min(MAX_POSTER_SECONDS, Math.max(0, seconds)) * 1000) / 1000 : undefined

const fieldsOf = ({ requestKey: _, caption, title, posterSeconds, gameName, ...others }: PostDetails) =>
  defined({
    caption: caption || undefined,
    title: title?.trim() || undefined,
    posterSeconds: posterTime(posterSeconds),
    gameName: gameName?.trim() || undefined,
    ...others,
  })

const madePost = z.object({ postId: z.string() })

const resultOf = ({ ok, status, ...answer }: Answer): UploadResult =>
  'message' in answer
    ? { ok, status, message: answer.message }
    : defined({ ok, status, postId: madePost.safeParse(answer.body).data?.postId })

export function createFeedPosts(api: ServiceApi): FeedPosts {
  /** When the answer was lost, the service is asked once more: the post may be there. */
  async function answered(
    { requestKey }: PostDetails,
    send: (headers: Record<string, string>) => Promise<Answer>,
  ): Promise<UploadResult> {
    const headers = { 'idempotency-key': requestKey }
    const player = api.session()
    const answer = await send(headers)
    return resultOf(isLost(answer) && !player.aborted ? await send(headers) : answer)
  }

  const post = (path: string, file: FormFile, details: PostDetails): Promise<UploadResult> =>
    answered(details, (headers) =>
      api.postForm(path, async () => {
        const form = await fileForm(file, fieldsOf(details))
        return { ...form, headers: { ...form.headers, ...headers } }
      }),
    )

  const cancel = (uploadId: string) => void api.call('DELETE', apiPath`/api/posts/clip/staged/${uploadId}`)

  return {
    cancel,
    postScreenshot: (path, details) =>
      post('/api/posts', { path, name: 'screenshot.png', contentType: 'image/png' }, details),
    postClip: (file, details) => post('/api/posts/clip', file, details),
    async stage({ path, name: filename, contentType }, { signal, onSent }) {
      const size = await stat(path).then(
        (stats) => stats.size,
        (error: unknown) => failed(reasonOf(error, 'read error')),
      )
      if (typeof size !== 'number') return size
      const json = { filename, contentType, sizeBytes: size }
      const announced = await api.call('POST', '/api/posts/clip/staged/presign', { json, signal })
      if (!announced.ok) return announced
      const { data: ticket } = ticketAnswer.safeParse(announced.body)
      if (!ticket) return failed('Malformed presign response')
      const { uploadId, uploadUrl, expiresAt } = ticket
      const sent = await sendFile(uploadUrl, { path, size, contentType: ticket.contentType }, { signal, onSent })
      if (sent.ok) return defined({ ...sent, uploadId, expiresAt })
      cancel(uploadId)
      return sent
    },
    publish: (uploadId, details) =>
      answered(details, (headers) =>
        api.call('POST', apiPath`/api/posts/clip/staged/${uploadId}/publish`, { json: fieldsOf(details), headers }),
      ),
  }
}
