import { promiseTimeout } from '@vueuse/core'
import { defineStore } from 'pinia'
import { shallowRef, watch } from 'vue'
import { productEvents } from '../../core/analytics/product-events.ts'
import { whileSending } from '../../core/navigation/sending.ts'
import { watchPlayer } from '../../core/service/http.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { onSessionEnd } from '../../core/session/teardown.ts'
import { storedList } from '../../core/stored-list.ts'
import { KEPT_DAYS } from './post-once.ts'
import type { Post } from './post.ts'
import { onPostDeleted, usePostsApi } from './posts-api.ts'

/** The forms from which posts leave Kestova, as the analytics name where a post comes from. */
const SOURCES = {
  /** Clips of the player's cloud, chosen with the button to create something. */
  flow: 'cloud_library',
  /** One clip of the cloud, from its card. */
  clip: 'cloud_library',
  /** A capture on this PC. */
  capture: 'desktop_library',
  /** A file that is picked from this device. */
  device: 'device',
} as const
type PostForm = keyof typeof SOURCES

/** What a form needs to show an unsent post again. It is stored as JSON. */
interface Draft {
  readonly caption: string
}

interface KeptPost<Written extends Draft = Draft> {
  /** The same for all tries. */
  readonly id: string
  readonly form: PostForm
  readonly draft: Written
  /** In epoch milliseconds. */
  readonly keptAt?: number
}

/** The answer to a try. */
interface PostAnswer {
  /** "ok", or why there is no post. */
  readonly status: string
  /** The desktop's own uploads answer its id alone. */
  readonly post?: Post | Pick<Post, 'postId'>
}

interface OutgoingPost<Written extends Draft, Answer extends PostAnswer> extends KeptPost<Written> {
  readonly clipCount: number
  /** By `postOnce`, as the answer to an earlier try may have been lost. */
  publish(): Promise<Answer>
}

const READ_AGAIN_MS = 3000
const KEPT_MS = KEPT_DAYS * 24 * 60 * 60_000

const placeOf = (userId: string) => `kestova.outbox.${userId}`

/** They don't wait for ever: the capture that a post shows may have been deleted. */
const isTooOld = ({ keptAt = Infinity }: KeptPost) => Date.now() - keptAt > KEPT_MS

/** The unsent posts of one player. */
function keptPostsOf(userId: string) {
  const posts = storedList<KeptPost>(
    placeOf(userId),
    (post) => typeof post.draft?.caption === 'string' && !isTooOld(post),
  )
  const keep = (post: KeptPost) => posts.keep({ ...post, keptAt: Date.now() })
  const has = (id: string) => posts.list().some((each) => each.id === id)

  /** Earlier versions kept the posts of two forms in places of their own. */
  function takeOver<Former extends { id: string }>(formerPlace: string, postOf: (former: Former) => KeptPost) {
    const former = storedList<Former>(`kestova.${formerPlace}.${userId}`, () => true)
    for (const each of former.list().toReversed()) {
      keep(postOf(each))
      if (has(each.id)) former.forget(each.id)
    }
  }
  takeOver<KeptPost>('unsent-posts', ({ id, draft }) => ({ id, form: 'flow', draft }))
  takeOver<Draft & { id: string }>('failed-posts', ({ id, ...draft }) => ({ id, form: 'capture', draft }))

  return { ...posts, keep, has }
}

/** One tab after another. */
const inTurn = <Result>(id: string, task: () => Promise<Result>): Promise<Result> =>
  navigator.locks.request(`kestova.outbox.${id}`, task)

/**
 * The one way by which posts leave Kestova. A post is stored before anything is sent, and until the service has it: so
 * whatever ends the page, it is in the feed, or waits for its form to show it again.
 */
export const useOutbox = defineStore('outbox', () => {
  const account = useAuthenticationStore()
  const { getPostById } = usePostsApi()
  const currentUserId = () => account.currentUser?.userId ?? ''
  const keptPosts = () => keptPostsOf(currentUserId())
  /** What the player has posted since the start, the newest first. Open feeds and libraries follow it. */
  const posted = shallowRef<readonly Post[]>([])
  onSessionEnd('outbox', () => (posted.value = []))
  onPostDeleted((postId) => (posted.value = posted.value.filter((post) => post.postId !== postId)))

  async function read(postId: string) {
    const answer = await getPostById(postId)
    if (answer.status === 'ok') return answer.data
    await promiseTimeout(READ_AGAIN_MS)
    const second = await getPostById(postId)
    return second.status === 'ok' ? second.data : undefined
  }

  async function tell(post: Post | Pick<Post, 'postId'>, isSamePlayer: () => boolean) {
    const whole = 'author' in post ? post : await read(post.postId)
    if (whole && isSamePlayer()) posted.value = [whole, ...posted.value]
  }

  return {
    posted,
    /**
     * Posts something, or tries again. Undefined when there is nobody to tell: the player has signed out meanwhile, or
     * another tab has dealt with the same post.
     */
    async send<Written extends Draft, Answer extends PostAnswer>(
      post: OutgoingPost<Written, Answer>,
    ): Promise<Answer | undefined> {
      const { id, form, draft, clipCount, publish } = post
      const isSamePlayer = watchPlayer()
      const kept = keptPosts()
      kept.keep({ id, form, draft })
      const isKept = kept.has(id) // the browser may refuse to store anything
      const sending = inTurn(id, async () => {
        if (!isSamePlayer() || (isKept && !kept.has(id))) return undefined
        const given = await publish()
        if (given.status === 'ok') kept.forget(id)
        return given
      })
      const answer = await whileSending(sending)
      if (!answer || !isSamePlayer()) return undefined
      if (answer.status === 'ok') {
        productEvents.postPublished(SOURCES[form], clipCount)
        if (answer.post) void tell(answer.post, isSamePlayer)
      }
      return answer
    },
    /**
     * Gives each player's unsent posts back to the form that they come from, the oldest first. One that another tab is
     * sending comes only if that fails.
     */
    recall<Written extends Draft>(form: PostForm, take: (draft: Written, id: string) => void) {
      function giveBack(userId: string | undefined) {
        if (userId === undefined) return
        const isSamePlayer = watchPlayer()
        const kept = keptPosts()
        const own = kept.list().filter((post) => post.form === form)
        for (const { id } of own.toReversed())
          void inTurn(id, async () => {
            const left = kept.list().find((post) => post.id === id)
            if (left && isSamePlayer()) take(left.draft as Written, id)
          })
      }
      watch(() => (account.isAuthenticated ? account.currentUser?.userId : undefined), giveBack, {
        immediate: true,
        flush: 'sync',
      })
    },
    /** The player has thrown it away. */
    discard: (id: string) => keptPosts().forget(id),
    /** When another tab has sent a post or thrown it away, `hear` is told which ones are left. */
    onChangedElsewhere(hear: (isLeft: (id: string) => boolean) => void) {
      window.addEventListener('storage', ({ key }) => {
        if (key === placeOf(currentUserId())) hear(keptPosts().has)
      })
    },
  }
})
