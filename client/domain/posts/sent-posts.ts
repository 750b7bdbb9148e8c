import type { Post } from './post.ts'
import { usePostsApi } from './posts-api.ts'

const NEWEST = 10

/** What is written over a post: by this it is known again. */
export interface SentTexts {
  readonly caption: string
  readonly title?: string | undefined
}

const isSame = (a?: string | null, b?: string | null) => (a ?? '').trim() === (b ?? '').trim()

/**
 * Makes one post, however often it is tried. The answer to a file that is sent along with its post may be lost though
 * the post is there, so the player's newest posts are asked; until they can be read, nothing is sent again.
 */
export function createOnePost(userId: string) {
  const { getPostsByUser } = usePostsApi()
  let before: ReadonlySet<string> = new Set()
  /** The try that brought no clear answer. */
  let lost: SentTexts | undefined

  async function newest(): Promise<readonly Post[] | undefined> {
    const answer = await getPostsByUser(userId, 0, NEWEST)
    return answer.status === 'ok' ? answer.data.content : undefined
  }

  /** What an earlier try has made: null for nothing, undefined when the service does not say. */
  async function findSent(): Promise<Post | null | undefined> {
    if (!lost) return null
    const { caption, title } = lost
    const posts = await newest()
    return (
      posts &&
      (posts.find((post) => !before.has(post.postId) && isSame(post.caption, caption) && isSame(post.title, title)) ??
        null)
    )
  }

  return {
    findSent,
    /** Answers what `send` does, or the post when only its answer was lost. */
    async send<Answer>(
      texts: SentTexts,
      send: () => Promise<Answer>,
      isClear: (answer: Answer) => boolean,
    ): Promise<{ post?: Post; answer?: Answer }> {
      const earlier = await findSent()
      if (earlier) return { post: earlier }
      const posts = earlier === null ? await newest() : undefined
      if (!posts) return {}
      before = new Set(posts.map(({ postId }) => postId))
      lost = texts
      const answer = await send()
      if (isClear(answer)) {
        lost = undefined
        return { answer }
      }
      const post = await findSent()
      return post ? { post } : { answer }
    },
  }
}
export type OnePost = ReturnType<typeof createOnePost>
