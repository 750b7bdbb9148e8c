/*
 * Sends the requests about posts and turns their outcomes into plain values through the helpers of
 * `quiet.ts`. Reactions and reposts pass through `change`, deleting and hiding through `noted`, so
 * that pages the player may return to are brought up to date once the service has agreed. A
 * deletion is also announced to whoever listens with `onPostDeleted`. That event hook is the only
 * state here, and it belongs to the module: every call of `usePostsApi` makes a new object, but
 * all of them share the hook.
 */
import { createEventHook } from '@vueuse/core'
import type { ReactionKind, ReactionResult, RepostResult } from '../../../shared/service/posts.ts'
import { notePostChange, notePostGone } from '../../core/navigation/page-return.ts'
import { ask } from '../../core/service/ask.ts'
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
import { PERSON, POST } from '../../core/service/record-needs.ts'
import { devicePostErrorStatus, devicePostTimeoutMs } from '../cloud/index.ts'

export type { Reactor, ReactionResult } from '../../../shared/service/posts.ts'

const POSTS = { content: [POST] } as const
/**
 * `reactionType` is not among the needs, so code that reads it must cope without it, as `change`
 * does.
 */
const REACTION = { liked: false, likeCount: 0 } as const
const REPOST = { reposted: false, repostCount: 0 } as const

/**
 * Sends a reaction or repost and notes the new numbers for pages that may be shown again. `call`
 * is a function, because each try needs a request of its own. The retry for a lost answer sits
 * inside the one for 429, so a round that is repeated after a 429 can still recover from a lost
 * answer.
 */
async function change<Answer extends ReactionResult | RepostResult>(
  postId: string,
  call: () => Promise<Answer>,
  failure: string,
) {
  const answer = await orNull(
    retryOnceOn429(() => retryOnceWhenLost(call)),
    failure,
  )
  if (answer) {
    // Only reactions answer with `liked`. An answer of { liked: false, likeCount: 3 } thus sets
    // `viewerReaction` to null, which clears the player's earlier choice, while { reposted: true,
    // repostCount: 1 } leaves `viewerReaction` out and so does not touch it.
    const reaction = 'liked' in answer ? { viewerReaction: answer.reactionType ?? null } : {}
    notePostChange(postId, { ...answer, ...reaction })
  }
  return answer
}

const deletions = createEventHook<string>()
/** Tells all lists which post was deleted. Not an event of the card, which may be gone when the service answers. */
export const onPostDeleted = deletions.on

/** Tells the pages to which the player may come back. `leaves`: they see the post no more. */
async function noted(postId: string, leaves: boolean, call: Promise<boolean>) {
  const isOk = await call
  // After a failure nothing is noted, so those pages go on showing the post as before.
  if (isOk) notePostGone(postId, leaves)
  return isOk
}

/**
 * Anchored at both ends: a slug that merely contains an id is still looked up as a slug.
 */
const UUID = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/i

/**
 * Stands outside the returned object because `findPost` uses it too.
 */
const getPostById = (postId: string) =>
  findResult(ask('GET /api/posts/:postId', { postId }, { needs: POST }), 'Error fetching post:')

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
  ) =>
    quietly(
      retryOnceWhenLost(() =>
        ask(
          file.type.startsWith('video/') ? 'POST /api/posts/clip' : 'POST /api/posts',
          { form: { file, caption: caption.trim() || undefined } },
          { requestKey, timeoutMs: devicePostTimeoutMs(file.size), onProgress, needs: POST },
        ),
      ).then((data) => ({ status: 'ok' as const, data })),
      'Error posting from device:',
      (error) => ({ status: devicePostErrorStatus(error) }),
    ),

  // Liking and unliking are two routes, not one switch. Sending the same request again after a
  // lost answer therefore asks for the same state and does not undo it.
  likePost: (postId: string) =>
    change(
      postId,
      () => ask('PATCH /api/posts/:postId/like', { postId, body: {} }, { needs: REACTION }),
      'Error liking post:',
    ),
  unlikePost: (postId: string) =>
    change(
      postId,
      () => ask('PATCH /api/posts/:postId/unlike', { postId, body: {} }, { needs: REACTION }),
      'Error unliking post:',
    ),
  reactToPost: (postId: string, type: ReactionKind) =>
    change(
      postId,
      () => ask('PATCH /api/posts/:postId/react', { postId, body: { type } }, { needs: REACTION }),
      'Error reacting to post:',
    ),
  repostPost: (postId: string) =>
    change(
      postId,
      () => ask('PATCH /api/posts/:postId/repost', { postId, body: {} }, { needs: REPOST }),
      'Error reposting post:',
    ),
  unrepostPost: (postId: string) =>
    change(
      postId,
      () => ask('PATCH /api/posts/:postId/unrepost', { postId, body: {} }, { needs: REPOST }),
      'Error removing repost:',
    ),

  // A missing `title` is undefined and so drops out of the JSON body: only the caption is sent.
  // `postOnce` takes null as a failed try and keeps its attempt open for the next one.
  editPost: (postId: string, caption: string, title?: string) =>
    orNull(
      retryOnceWhenLost(() => ask('PATCH /api/posts/:postId', { postId, body: { caption, title } }, { needs: POST })),
      'Error editing post:',
    ),
  // Answers true only when the post is gone. `postOnce` relies on this, as it makes a replacement
  // only after the old post was removed.
  async deletePost(postId: string) {
    const deletion = () => ask('DELETE /api/posts/:postId', { postId })
    const isDeleted = await noted(postId, true, isGone(deletion, 'Error deleting post:'))
    // Comes after the pages to return to have been noted, and only on success. It is not awaited,
    // so slow listeners don't hold up the answer.
    if (isDeleted) void deletions.trigger(postId)
    return isDeleted
  },
  // Pages to return to drop the post as after a deletion, but `onPostDeleted` stays silent: the
  // post still exists, and a list that is open has to take it out itself.
  hidePost: (postId: string) =>
    noted(
      postId,
      true,
      isDone(
        retryOnceWhenLost(() => ask('POST /api/posts/:postId/hide', { postId })),
        'Error hiding post:',
      ),
    ),
  // Passes false for `leaves`, since the player may see the post again.
  unhidePost: (postId: string) =>
    noted(
      postId,
      false,
      isDone(
        retryOnceWhenLost(() => ask('DELETE /api/posts/:postId/hide', { postId })),
        'Error unhiding post:',
      ),
    ),
  /** Nobody misses a view that was not counted. */
  recordView: (postId: string) => void ask('POST /api/posts/:postId/views', { postId }).catch(() => {}),

  getMyPostStats: () =>
    readResult(
      ask('GET /api/posts/me/stats', {}, { needs: { postCount: 0, viewCount: 0, likeCount: 0 } }),
      'Error fetching my post stats:',
    ),
  getMyStorageUsage: () =>
    readResult(
      ask('GET /api/posts/me/storage', {}, { needs: { usedBytes: 0, limitBytes: 0 } }),
      'Error fetching my storage usage:',
    ),

  getPostById,
  /** Links name a post by its id or by its slug. */
  findPost: (idOrSlug: string) =>
    UUID.test(idOrSlug)
      ? getPostById(idOrSlug)
      : findResult(
          ask('GET /api/posts/slug/:slug', { slug: idOrSlug }, { needs: POST }),
          'Error fetching post by slug:',
        ),
  // Pages count from 0. `postOnce` asks for page 0 with a size of 50 to learn which posts the
  // player had before a try.
  getPostsByUser: (userId: string, page = 0, size = 20) =>
    readResult(
      ask('GET /api/posts/by-user/:userId', { userId, query: { page, size } }, { needs: POSTS }),
      'Error fetching user posts:',
    ),
  getPostsByHashtag: (hashtag: string, page = 0, size = 20, ugc?: string) =>
    readResult(
      ask('GET /api/posts/by-hashtag/:hashtag', { hashtag, query: { page, size, ugc } }, { needs: POSTS }),
      'Error fetching hashtag posts:',
    ),
  // Each entry must bring its `user`, or the answer does not meet the needs.
  getPostReactors: (postId: string, type?: ReactionKind, page = 0, size = 20) =>
    findResult(
      ask(
        'GET /api/posts/:postId/reactions',
        { postId, query: { type, page, size } },
        { needs: { content: [{ user: PERSON }] } },
      ),
      'Error fetching post reactions:',
    ),
  /** Nothing when no game goes by this hashtag. */
  getHashtagGame: (hashtag: string) =>
    readResult(
      ask('GET /api/posts/by-hashtag/:hashtag/game', { hashtag }, { needs: { nothingOr: {} } }),
      'Error fetching hashtag game:',
    ),
  // An empty answer and a failed request both become 0, so a caller cannot tell them from a player
  // without posts.
  getPostCountByUser: (userId: string) =>
    quietly(
      ask('GET /api/posts/by-user/:userId/count', { userId }, { needs: { nothingOr: 0 } }).then((count) => count || 0),
      'Error fetching user post count:',
      () => 0,
    ),
})
