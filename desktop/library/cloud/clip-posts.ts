import { existsSync } from 'node:fs'
import { basename } from 'node:path'
import { clipTypeOf } from '../../../shared/content-types.ts'
import { defined } from '../../../shared/defined.ts'
import {
  ALREADY_SENDING,
  FILE_NOT_FOUND,
  type LibraryClip,
  type PostGame,
  type ScreenshotRecord,
  type UploadResult,
} from '../../../shared/records/library.ts'
import type { OnSent } from '../../service/send-file.ts'
import { failed, notSignedIn } from '../../service/service-api.ts'
import type { LibraryCore } from '../library-core.ts'
import {
  MAX_CLOUD_BYTES,
  MAX_DIRECT_POST_BYTES,
  postKey,
  versionOf,
  type ClipTransfers,
  type Transfer,
} from './clip-transfers.ts'
import type { ClipCloud } from './cloud-copies.ts'
import type { FeedPosts, PostDetails } from './feed-posts.ts'
import { gameEventOf } from './game-event.ts'
import { gameOfPost } from './post-game.ts'

interface PostTexts {
  caption: string
  title?: string | undefined
  posterSeconds?: number | undefined
  /** Null posts without a game; undefined leaves the choice to the clip. */
  game?: PostGame | null | undefined
  /** The same for every attempt to publish one post, so that it is published only once. */
  requestKey: string
}

/** Clips and screenshots on their way into the feed. */
export interface ClipPosts {
  uploadScreenshot(filePath: string, texts: Pick<PostTexts, 'caption' | 'game' | 'requestKey'>): Promise<UploadResult>
  uploadClip(filePath: string, texts: PostTexts): Promise<UploadResult>
  /** Sends the clip's file ahead, while its post is still being written. */
  stage(id: string): Promise<UploadResult>
  /**
   * When this fails, an answer with an `uploadId` means that the same upload may be published again. An answer without
   * one proves that nothing was published.
   */
  publish(uploadId: string, texts: PostTexts): Promise<UploadResult>
  /** Gives up an upload that was sent ahead, unless it is being published. */
  abandon(clipId: string, uploadId: string | undefined): void
}

interface StagedClip {
  id: string
  /** The file as it was sent. */
  version: string
}

/** Refusals after which the same upload can still be published, for instance after a new sign-in or a pause. */
const ASK_AGAIN = new Set([401, 408, 429])

export interface ClipPostsParts {
  cloud: Pick<ClipCloud, 'currentCopyOf'>
  posts: FeedPosts
  transfers: ClipTransfers
  screenshots: { list(): Promise<readonly ScreenshotRecord[]> }
  onProgress: (id: string) => OnSent
}

export function createClipPosts(
  core: Pick<LibraryCore, 'access' | 'clips' | 'ledger' | 'manifests'>,
  parts: ClipPostsParts,
): ClipPosts {
  const { access, clips, ledger, manifests } = core
  const { cloud, posts, transfers, screenshots, onProgress } = parts
  const staged = new Map<string, StagedClip>()
  /** Clips that are sent ahead, until their post is published or given up. */
  const staging = new Set<string>()
  const publishing = new Set<string>()

  async function detailsOf(clip: LibraryClip, { game: choice, ...texts }: PostTexts): Promise<PostDetails> {
    const { game, hasEvent } = gameOfPost(clip.game, choice)
    return defined({
      ...texts,
      ...game,
      ...(hasEvent && gameEventOf(manifests.read(clip.filePath))),
      robloxUniverseId: choice === undefined ? clip.ugc?.platformExperienceId : undefined,
      cloudClipId: await cloud.currentCopyOf(clip),
    })
  }

  async function sendAhead({ clip, file, signal }: Transfer): Promise<UploadResult> {
    const { id, filePath } = clip
    const version = versionOf(clip)
    const name = basename(filePath)
    const outgoing = { path: file, name, contentType: clipTypeOf(name) }
    const sent = await posts.stage(outgoing, { signal, onSent: onProgress(id) })
    if (sent.ok && sent.uploadId) staged.set(sent.uploadId, { id, version })
    if (!sent.ok && !signal.aborted)
      console.warn('[media] clip staging failed', { clipId: id, status: sent.status, message: sent.message })
    return sent
  }

  const send = (id: string) => transfers.run(id, MAX_CLOUD_BYTES, sendAhead, postKey(id))

  async function stage(id: string): Promise<UploadResult> {
    if (staging.has(id)) return failed(ALREADY_SENDING)
    staging.add(id)
    return send(id).finally(() => staging.delete(id))
  }

  /** The upload to publish: a new one when the clip has changed since it was sent ahead. */
  async function upToDate(uploadId: string, { id, version }: StagedClip): Promise<UploadResult> {
    const clip = clips.find(id)
    if (!clip || versionOf(clip) === version) return { ok: true, status: 200, uploadId }
    drop(uploadId)
    return send(id)
  }

  function drop(uploadId: string) {
    staged.delete(uploadId)
    posts.cancel(uploadId)
  }

  async function publishUpload(uploadId: string, details: PostDetails): Promise<UploadResult> {
    const answer = await posts.publish(uploadId, details)
    const { ok, status } = answer
    const isRefused = status >= 400 && status < 500 && !ASK_AGAIN.has(status)
    if (ok) staged.delete(uploadId)
    else if (isRefused) drop(uploadId)
    return ok || isRefused ? answer : { ...answer, uploadId }
  }

  async function publish(uploadId: string, texts: PostTexts): Promise<UploadResult> {
    const known = staged.get(uploadId)
    const clip = known && clips.find(known.id)
    if (!clip) {
      const { game, ...others } = texts
      return publishUpload(uploadId, { ...others, ...gameOfPost('', game).game })
    }
    const isSameAccount = ledger.watchAccount()
    const upload = await upToDate(uploadId, known)
    const details = await detailsOf(clips.find(known.id) ?? clip, texts)
    if (!isSameAccount()) return notSignedIn()
    return upload.ok && upload.uploadId ? publishUpload(upload.uploadId, details) : upload
  }

  return {
    async uploadScreenshot(filePath, { caption, game, requestKey }) {
      const isSameAccount = ledger.watchAccount()
      if (!(await access.isAllowed(filePath)) || !existsSync(filePath)) return failed(FILE_NOT_FOUND)
      const screenshot = (await screenshots.list()).find((each) => each.filePath === filePath)
      if (!isSameAccount()) return notSignedIn()
      return posts.postScreenshot(filePath, { caption, requestKey, ...gameOfPost(screenshot?.game ?? '', game).game })
    },
    async uploadClip(filePath, texts) {
      const clip = clips.findByPath(filePath)
      if (!clip) return failed(FILE_NOT_FOUND)
      const isSameAccount = ledger.watchAccount()
      const name = basename(filePath)
      return transfers.run(
        clip.id,
        MAX_DIRECT_POST_BYTES,
        async (transfer) => {
          const details = await detailsOf(transfer.clip, texts)
          const file = { path: transfer.file, name, contentType: clipTypeOf(name) }
          // The clip may have taken its time: an edit of it had to end first.
          return isSameAccount() ? posts.postClip(file, details) : notSignedIn()
        },
        postKey(clip.id),
      )
    },
    stage,
    async publish(uploadId, texts) {
      publishing.add(uploadId)
      return publish(uploadId, texts).finally(() => publishing.delete(uploadId))
    },
    abandon(clipId, uploadId) {
      if (staging.has(clipId)) transfers.cancel(postKey(clipId))
      if (uploadId && !publishing.has(uploadId)) drop(uploadId)
    },
  }
}
