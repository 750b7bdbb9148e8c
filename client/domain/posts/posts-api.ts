import { createEventHook } from '@vueuse/core'
import { defined } from '../../../shared/defined.ts'
import { exploreReturn } from '../../core/navigation/explore-return.ts'
import {
  api,
  authJsonConfig,
  authMultipartConfig,
  optionalAuthJsonConfig,
  path,
  withRequestKey,
} from '../../core/service/http.ts'
import type { Page, ReadResult } from '../../core/service/page.ts'
import {
  findResult,
  isDone,
  isGone,
  orNull,
  quietly,
  readResult,
  retryOnceOn429,
  retryOnceWhenLost,
} from '../../core/service/quiet.ts'
import { type DevicePostFailure, devicePostErrorStatus, devicePostTimeoutMs } from '../cloud/index.ts'
import type { StorageUse } from '../captures/formats.ts'
import type { PostGame } from '../games/post-game-link.ts'
import type { Person } from '../people/person.ts'
import type { Post, ReactionCounts, ReactionKind } from './post.ts'

export interface ReactionResult {
  liked: boolean
  likeCount: number
  reactionType?: ReactionKind | null
  reactionCounts?: ReactionCounts | null
}

export interface RepostResult {
  reposted: boolean
  repostCount: number
}

export interface Reactor {
  user: Person
  reactionType: ReactionKind
}

const change = <Answer>(address: string, body: object, failure: string) =>
  orNull(
    retryOnceOn429(() => api.patch<Answer>(address, body, authJsonConfig())),
    failure,
  )

const list = <Item>(address: string, query: Record<string, string | number | undefined>, failure: string) =>
  readResult(api.get<Page<Item>>(address, { ...optionalAuthJsonConfig(), query }), failure)

function formOf(file: File, caption: string) {
  const form = new FormData()
  form.append('file', file, file.name)
  if (caption.trim()) form.append('caption', caption.trim())
  return form
}

const deletions = createEventHook<string>()
/** Tells the lists which post the player has deleted: by the time of the answer, the card where they did may be gone. */
export const onPostDeleted = deletions.on

/** Tells the page to which the player may come back. `leaves`: they see the post no more. */
async function noted(postId: string, leaves: boolean, call: Promise<boolean>) {
  const isOk = await call
  if (isOk) exploreReturn.notePostGone(postId, leaves)
  return isOk
}

const UUID = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/i

/** Posts, and what readers do with them. No call fails: each answers a value, or null, false or a status. */
export const usePostsApi = () => ({
  /**
   * A video or picture from this device; `onProgress` hears which share of it has been sent. Tries with the same
   * `requestKey` make one post.
   */
  createPostFromDevice: (
    file: File,
    caption: string,
    onProgress?: (share: number) => void,
    requestKey: string = crypto.randomUUID(),
  ): Promise<ReadResult<Post, DevicePostFailure>> => {
    const route = file.type.startsWith('video/') ? '/api/posts/clip' : '/api/posts'
    const options = {
      ...withRequestKey(authMultipartConfig(), requestKey),
      timeoutMs: devicePostTimeoutMs(file.size),
      onProgress,
    }
    return quietly(
      retryOnceWhenLost(() => api.post<Post>(route, formOf(file, caption), options)).then((data) => ({
        status: 'ok' as const,
        data,
      })),
      'Error posting from device:',
      (error) => ({ status: devicePostErrorStatus(error) }),
    )
  },

  likePost: (id: string) => change<ReactionResult>(path`/api/posts/${id}/like`, {}, 'Error liking post:'),
  unlikePost: (id: string) => change<ReactionResult>(path`/api/posts/${id}/unlike`, {}, 'Error unliking post:'),
  reactToPost: (id: string, type: ReactionKind) =>
    change<ReactionResult>(path`/api/posts/${id}/react`, { type }, 'Error reacting to post:'),
  repostPost: (id: string) => change<RepostResult>(path`/api/posts/${id}/repost`, {}, 'Error reposting post:'),
  unrepostPost: (id: string) => change<RepostResult>(path`/api/posts/${id}/unrepost`, {}, 'Error removing repost:'),

  editPost: (id: string, caption: string, title?: string) =>
    orNull(
      api.patch<Post>(path`/api/posts/${id}`, defined({ caption, title }), authJsonConfig()),
      'Error editing post:',
    ),
  async deletePost(id: string) {
    const deletion = api.delete(path`/api/posts/${id}`, authJsonConfig())
    const isDeleted = await noted(id, true, isGone(deletion, 'Error deleting post:'))
    if (isDeleted) void deletions.trigger(id)
    return isDeleted
  },
  hidePost: (id: string) =>
    noted(id, true, isDone(api.post(path`/api/posts/${id}/hide`, undefined, authJsonConfig()), 'Error hiding post:')),
  unhidePost: (id: string) =>
    noted(id, false, isDone(api.delete(path`/api/posts/${id}/hide`, authJsonConfig()), 'Error unhiding post:')),
  /** Nobody misses a view that was not counted. */
  recordView: (id: string) => void api.post(path`/api/posts/${id}/views`, undefined, authJsonConfig()).catch(() => {}),

  getMyPostStats: () => readResult(api.get('/api/posts/me/stats', authJsonConfig()), 'Error fetching my post stats:'),
  getMyStorageUsage: () =>
    readResult(api.get<StorageUse>('/api/posts/me/storage', authJsonConfig()), 'Error fetching my storage usage:'),

  getPostById: (id: string) =>
    findResult(api.get<Post>(path`/api/posts/${id}`, optionalAuthJsonConfig()), 'Error fetching post:'),
  /** Links name a post by its id or by its slug. */
  findPost: (idOrSlug: string) => {
    const address = UUID.test(idOrSlug) ? path`/api/posts/${idOrSlug}` : path`/api/posts/slug/${idOrSlug}`
    return findResult(api.get<Post>(address, optionalAuthJsonConfig()), 'Error fetching post:')
  },
  getPostsByUser: (userId: string, page = 0, size = 20) =>
    list<Post>(path`/api/posts/by-user/${userId}`, { page, size }, 'Error fetching user posts:'),
  getPostsByHashtag: (hashtag: string, page = 0, size = 20, ugc?: string) =>
    list<Post>(path`/api/posts/by-hashtag/${hashtag}`, { page, size, ugc }, 'Error fetching hashtag posts:'),
  getPostReactors: (id: string, type?: ReactionKind, page = 0, size = 20) =>
    list<Reactor>(path`/api/posts/${id}/reactions`, { type, page, size }, 'Error fetching post reactions:'),
  /** Null when no game goes by this hashtag. */
  getHashtagGame: (hashtag: string) =>
    readResult(
      api
        .get<PostGame | undefined>(path`/api/posts/by-hashtag/${hashtag}/game`, optionalAuthJsonConfig())
        .then((game) => game || null),
      'Error fetching hashtag game:',
    ),
  getPostCountByUser: (userId: string) =>
    quietly(
      api
        .get<number | undefined>(path`/api/posts/by-user/${userId}/count`, optionalAuthJsonConfig())
        .then((count) => Number(count) || 0),
      'Error fetching user post count:',
      () => 0,
    ),
})
