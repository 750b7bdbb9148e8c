import { existsSync } from 'node:fs'
import { basename } from 'node:path'
import { clipTypeOf } from '../../../shared/content-types.ts'
import { defined } from '../../../shared/defined.ts'
import type { LibraryClip, PostGame, ScreenshotRecord, UploadResult } from '../../../shared/records/library.ts'
import type { OnSent } from '../../service/send-file.ts'
import { failed } from '../../service/service-api.ts'
import type { LibraryCore } from '../library-core.ts'
import { MAX_CLOUD_BYTES, MAX_POST_BYTES, versionOf, type ClipTransfers, type Transfer } from './clip-transfers.ts'
import type { ClipCloud } from './cloud-copies.ts'
import type { FeedPosts, PostDetails } from './feed-posts.ts'
import { gameEventOf } from './game-event.ts'
import { gameOfPost } from './post-game.ts'

export interface PostTexts {
  caption: string
  title?: string | undefined
  posterSeconds?: number | undefined
  /** Null posts without a game; undefined leaves the choice to the clip. */
  game?: PostGame | null | undefined
}

/** Clips and screenshots on their way into the feed. */
export interface ClipPosts {
  uploadScreenshot(filePath: string, texts: Pick<PostTexts, 'caption' | 'game'>): Promise<UploadResult>
  uploadClip(filePath: string, texts: PostTexts): Promise<UploadResult>
  /** Sends the clip's file ahead, while its post is still being written. */
  stage(id: string): Promise<UploadResult>
  publish(uploadId: string, texts: PostTexts): Promise<UploadResult>
  abandon(clipId: string, uploadId: string | undefined): void
}

interface StagedClip {
  id: string
  /** The file as it was sent. */
  version: string
}

export interface ClipPostsParts {
  cloud: Pick<ClipCloud, 'currentCopyOf'>
  posts: FeedPosts
  transfers: ClipTransfers
  screenshots: { list(): Promise<readonly ScreenshotRecord[]> }
  onProgress: (id: string) => OnSent
}

export function createClipPosts(
  core: Pick<LibraryCore, 'access' | 'clips' | 'manifests'>,
  parts: ClipPostsParts,
): ClipPosts {
  const { access, clips, manifests } = core
  const { cloud, posts, transfers, screenshots, onProgress } = parts
  const staged = new Map<string, StagedClip>()
  /** Clips on their way; others may be going into the library, which nobody here may stop. */
  const staging = new Set<string>()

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

  async function stage(id: string): Promise<UploadResult> {
    if (transfers.isRunning(id)) return failed('staging already in progress')
    staging.add(id)
    return transfers.run(id, MAX_CLOUD_BYTES, sendAhead).finally(() => staging.delete(id))
  }

  /** The upload to publish: a new one when the clip has changed since it was sent ahead. */
  async function upToDate(uploadId: string, { id, version }: StagedClip): Promise<UploadResult> {
    const clip = clips.find(id)
    if (!clip || versionOf(clip) === version) return { ok: true, status: 200, uploadId }
    posts.cancel(uploadId)
    return stage(id)
  }

  return {
    async uploadScreenshot(filePath, { caption, game }) {
      if (!(await access.isAllowed(filePath)) || !existsSync(filePath)) return failed('file not found')
      const screenshot = (await screenshots.list()).find((each) => each.filePath === filePath)
      return posts.postScreenshot(filePath, { caption, ...gameOfPost(screenshot?.game ?? '', game).game })
    },
    async uploadClip(filePath, texts) {
      const clip = clips.findByPath(filePath)
      if (!clip) return failed('file not found')
      const details = await detailsOf(clip, texts)
      const name = basename(filePath)
      return transfers.run(
        clip.id,
        MAX_POST_BYTES,
        ({ file }) => posts.postClip({ path: file, name, contentType: clipTypeOf(name) }, details),
        `post:${clip.id}`, // its upload into the library may run beside it
      )
    },
    stage,
    async publish(uploadId, texts) {
      const known = staged.get(uploadId)
      staged.delete(uploadId)
      const clip = known && clips.find(known.id)
      if (!clip) {
        const { game, ...others } = texts
        return posts.publish(uploadId, { ...others, ...gameOfPost('', game).game })
      }
      const details = await detailsOf(clip, texts)
      const upload = await upToDate(uploadId, known)
      if (!upload.ok || !upload.uploadId) return upload
      staged.delete(upload.uploadId)
      return posts.publish(upload.uploadId, details)
    },
    abandon(clipId, uploadId) {
      if (staging.has(clipId)) transfers.cancel(clipId)
      if (!uploadId) return
      staged.delete(uploadId)
      posts.cancel(uploadId)
    },
  }
}
