import { watchPlayer } from '../../core/service/http.ts'
import { beginAttempt, makeAnew } from '../../core/session/attempts.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { type CloudPost, settleCloudClip } from '../cloud/index.ts'
import type { Post } from './post.ts'
import { usePostsApi } from './posts-api.ts'

export interface PostWords {
  readonly caption: string
  /** Left out where posts of that kind have none. */
  readonly title?: string
}

const NO_ROOM = 507

/** What is posted. It stays the same for all attempts, although its file may have changed in between. */
export interface PostedThing {
  readonly id: string
  /** Differs between states of its file. */
  readonly version?: string
}

const RECENT_POSTS = 50
/** An unsent post may wait for its player over a holiday. After that, another try would make another post. */
export const KEPT_DAYS = 30

/** Nothing when they cannot be read. */
async function recentOwnPosts(): Promise<readonly string[] | undefined> {
  const { userId = '' } = useAuthenticationStore().currentUser ?? {}
  const answer = await usePostsApi().getPostsByUser(userId, 0, RECENT_POSTS)
  return answer.status === 'ok' ? answer.data.content.map(({ postId }) => postId) : undefined
}

/**
 * Posts something once, however often the player tries, and from whichever screen. If an earlier attempt was carried
 * out and only its answer was lost, that post gets the new texts. If that post still shows what was cut out since, it
 * is deleted, and a new one is made. Undefined when this failed and the player has to try again.
 */
export async function postOnce<Answer extends object>(
  thing: PostedThing,
  words: PostWords,
  publish: (requestKey: string) => Promise<Answer & { post?: unknown }>,
): Promise<Answer | undefined> {
  const { id, version = '' } = thing
  const attempt = beginAttempt(id, words, KEPT_DAYS)
  const shown = beginAttempt(`${id}, its file`, { version }, KEPT_DAYS)
  const postsBefore = shown.hasVaried ? await recentOwnPosts() : []
  if (!postsBefore) return undefined

  const answer = await publish(attempt.requestKey)
  const post = answer.post as Post | undefined
  if (!post) return answer
  if (postsBefore.includes(post.postId)) {
    const remove = async () => ((await usePostsApi().deletePost(post.postId)) ? 'removed' : undefined)
    return makeAnew([attempt, shown], remove, () => postOnce(thing, words, publish))
  }
  const { caption, title } = words
  const worded = attempt.hasVaried ? await usePostsApi().editPost(post.postId, caption, title) : post
  if (!worded) return undefined
  attempt.end()
  shown.end()
  return { ...answer, post: worded }
}

/** Posts clips of the player's cloud as they are now. While one of them still holds what was cut out, none is shown. */
export async function postCloudClips(
  clipIds: readonly string[],
  words: PostWords,
  publish: (clipIds: readonly string[], requestKey: string) => Promise<CloudPost>,
): Promise<CloudPost> {
  const isSamePlayer = watchPlayer()
  const settledIds: string[] = []
  const versions: (number | undefined)[] = []
  for (const clipId of clipIds) {
    const { ok, status, cloudClipId, cloudLinkedAt } = await settleCloudClip(clipId)
    if (!ok || !cloudClipId || !isSamePlayer()) return { status: status === NO_ROOM ? 'out-of-storage' : 'error' }
    settledIds.push(cloudClipId)
    versions.push(cloudLinkedAt)
  }
  const thing = { id: `clips ${settledIds}`, version: `${versions}` }
  return (await postOnce(thing, words, (key) => publish(settledIds, key))) ?? { status: 'error' }
}
