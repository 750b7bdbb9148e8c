/*
 * Sends the player's screenshots and clips to the service as posts, either in one request or in
 * two stages. In two stages, the clip's file goes up first under an upload id, which is later
 * published with the texts or cancelled. One-request posts and publishing share a single path that
 * repeats a request whose answer was lost, under the same request key. Failures come back as
 * results of the same type as successes.
 */
import { stat } from 'node:fs/promises'
import { z } from 'zod'
import { defined } from '../../../shared/defined.ts'
import type { PostGame, UploadResult } from '../../../shared/records/library.ts'
import type { DiskFile } from '../../service/file-form.ts'
import { sendFile, type OnSent } from '../../service/send-file.ts'
import { failed, isLost, reasonOf, type Answer, type ServiceApi } from '../../service/service-api.ts'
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
  postScreenshot(path: string, details: PostDetails, signal?: AbortSignal): Promise<UploadResult>
  postClip(file: DiskFile, details: PostDetails): Promise<UploadResult>
  /** Sends a clip's file ahead, for a post that is still being written. */
  stage(file: DiskFile, controls: { signal: AbortSignal; onSent: OnSent }): Promise<UploadResult>
  publish(uploadId: string, details: PostDetails): Promise<UploadResult>
  /** Does not wait for the service. */
  cancel(uploadId: string): void
}

const MAX_POSTER_SECONDS = 36_000

const ticketAnswer = z
  .object({
    uploadId: z.string().min(1),
    uploadUrl: z.string().min(1),
    contentType: z.string().min(1),
    expiresAt: z.string().optional().catch(undefined),
  })
  .nullable()
  .catch(null)

/**
 * Clamps to 0 up to MAX_POSTER_SECONDS and rounds to whole milliseconds: 12.34567 becomes 12.346
 * and -3 becomes 0. A missing time takes the NaN default and so, like an infinite one, comes out
 * as undefined.
 */
const posterTime = (seconds = Number.NaN) =>
  Number.isFinite(seconds) ? Math.round(Math.min(MAX_POSTER_SECONDS, Math.max(0, seconds)) * 1000) / 1000 : undefined

/**
 * The request key is taken out here because it travels in the call's options, not among the post's
 * fields. Titles and game names of nothing but spaces become undefined.
 */
const fieldsOf = ({ requestKey: _, caption, title, posterSeconds, gameName, ...others }: PostDetails) =>
  defined({
    caption: caption || undefined,
    title: title?.trim() || undefined,
    posterSeconds: posterTime(posterSeconds),
    gameName: gameName?.trim() || undefined,
    ...others,
  })

/**
 * Both fallbacks keep a successful request successful when its body is odd; the result then merely
 * lacks the post's id.
 */
const madePost = z.object({ postId: z.string().optional().catch(undefined) }).catch({ postId: undefined })

interface PostOptions {
  requestKey: string
  answer: typeof madePost
  signal: AbortSignal | undefined
}

const resultOf = (answer: Answer<z.infer<typeof madePost>>): UploadResult =>
  answer.ok ? defined({ ok: true, status: answer.status, postId: answer.body.postId }) : answer

export function createFeedPosts(api: ServiceApi): FeedPosts {
  /** When the answer was lost, the service is asked once more: the post may be there. */
  async function answered(
    { requestKey }: PostDetails,
    send: (options: PostOptions) => Promise<Answer<z.infer<typeof madePost>>>,
    signal?: AbortSignal,
  ): Promise<UploadResult> {
    const options = { requestKey, answer: madePost, signal }
    // Taken before the first attempt, so that a session which ends while the answer is pending
    // also rules out the second attempt.
    const player = api.session()
    const answer = await send(options)
    const isWanted = !player.aborted && !signal?.aborted
    // The repeat uses the very same options, and thus the same request key; a new key could leave
    // the player with two posts. There is one repeat at most, and its answer is final even if it
    // is lost as well.
    return resultOf(isLost(answer) && isWanted ? await send(options) : answer)
  }

  const post = (
    name: 'POST /api/posts' | 'POST /api/posts/clip',
    file: DiskFile,
    details: PostDetails,
    signal?: AbortSignal,
  ) => answered(details, (options) => api.call(name, { form: { file, ...fieldsOf(details) } }, options), signal)

  const cancel = (uploadId: string) => void api.call('DELETE /api/posts/clip/staged/:uploadId', { uploadId })

  return {
    cancel,
    postScreenshot: (path, details, signal) =>
      post('POST /api/posts', { path, name: 'screenshot.png', contentType: 'image/png' }, details, signal),
    postClip: (file, details) => post('POST /api/posts/clip', file, details),
    async stage({ path, name: filename, contentType }, { signal, onSent }) {
      const size = await stat(path).then(
        (stats) => stats.size,
        (error: unknown) => failed(reasonOf(error, 'read error')),
      )
      // A number is the file's size; anything else is the failed result made from the read error,
      // which ends the staging before the service hears of it.
      if (typeof size !== 'number') return size
      const announced = await api.call(
        'POST /api/posts/clip/staged/presign',
        { body: { filename, contentType, sizeBytes: size } },
        { answer: ticketAnswer, signal },
      )
      if (!announced.ok) return announced
      // The answer's schema turns a body of the wrong shape into null, which ends up here instead
      // of throwing.
      if (!announced.body) return failed('Malformed presign response')
      const { uploadId, uploadUrl, expiresAt, ...ticket } = announced.body
      const sent = await sendFile(uploadUrl, { path, size, contentType: ticket.contentType }, { signal, onSent })
      if (sent.ok) return defined({ ...sent, uploadId, expiresAt })
      // The upload id was already handed out, so it is given back when the file does not arrive.
      // The call carries no signal, so it also goes out when the caller's own abort stopped the
      // sending.
      cancel(uploadId)
      return sent
    },
    publish: (uploadId, details) =>
      answered(details, (options) =>
        api.call('POST /api/posts/clip/staged/:uploadId/publish', { uploadId, body: fieldsOf(details) }, options),
      ),
  }
}
