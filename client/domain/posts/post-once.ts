import { watchPlayer } from '../../core/service/http.ts'
import { beginAttempt } from '../../core/session/attempts.ts'
import { type CloudPost, settleCloudClip, useCloudClipApi } from '../cloud/index.ts'
import type { Post } from './post.ts'
import { usePostsApi } from './posts-api.ts'

export interface PostWords {
  readonly caption: string
  /** Left out where posts of that kind have none. */
  readonly title?: string
}

const NO_ROOM = 507

/**
 * Makes one post of a thing, however often the player tries and from wherever. If a try whose answer was lost has made
 * it already, it gets the words of this one, or makes way when it is outdated: words alone can be edited. Answers nothing
 * when that failed: then the player has to try again.
 */
export async function postOnce<Answer extends object>(
  thing: string,
  words: PostWords,
  publish: (requestKey: string) => Promise<Answer & { post?: unknown }>,
  isOutdated: (post: Post) => boolean = () => false,
): Promise<Answer | undefined> {
  const attempt = beginAttempt(thing, words)
  const answer = await publish(attempt.requestKey)
  const post = answer.post as Post | undefined
  if (!post) return answer
  if (isOutdated(post)) {
    if (!(await usePostsApi().deletePost(post.postId))) return undefined
    attempt.end()
    return postOnce(thing, words, publish)
  }
  const { caption, title } = words
  const worded = attempt.hasVaried ? await usePostsApi().editPost(post.postId, caption, title) : post
  if (!worded) return undefined
  attempt.end()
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
  const thing = `clips ${settledIds}`
  const cut = beginAttempt(`${thing} as cut`, versions)
  // What an earlier try has posted, unknown to the player, still shows what was cut out since.
  const earlier = cut.hasVaried ? await useCloudClipApi().find(settledIds[0] ?? '') : undefined
  if (earlier && earlier.status !== 'ok') return { status: 'error' }
  const answer = await postOnce(
    thing,
    words,
    (key) => publish(settledIds, key),
    ({ postId }) => postId === earlier?.data.postId,
  )
  if (answer?.status === 'ok') cut.end()
  return answer ?? { status: 'error' }
}
