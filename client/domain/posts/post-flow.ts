import { defineStore, storeToRefs } from 'pinia'
import { shallowRef } from 'vue'
import { onSessionEnd } from '../../core/session/teardown.ts'
import { useKestovaToast } from '../../core/toast/use-kestova-toast.ts'
import { appTranslate } from '../../i18n/index.ts'
import {
  type CloudClip,
  cloudClipGameName,
  type CloudPostFailure,
  useCloudClipApi,
  withoutManifest,
} from '../cloud/index.ts'
import { isRealGameName } from '../games/game-names.ts'
import { useContentCreateStore } from './content-create.ts'
import { useOutbox } from './outbox.ts'
import { postCloudClips } from './post-once.ts'
import { type Post, postPath } from './post.ts'

/** What a player is about to post: clips of their cloud, in the order in which the post shows them. */
export interface PostDraft {
  readonly clips: readonly CloudClip[]
  readonly caption: string
  /** Null for none. */
  readonly gameName: string | null
}

/** Clips of no game are kept under another name, which no post shows. */
export function gameOfClip(clip: CloudClip): string | null {
  const name = cloudClipGameName(clip)
  return isRealGameName(name) ? name : null
}

/** The post's game. The player's choice counts, null for none, unless none of the clips is of that game any more. */
export function gameOfPost(clips: readonly CloudClip[], chosen: string | null | undefined): string | null {
  const games = clips.map(gameOfClip)
  return chosen === null || (chosen && games.includes(chosen)) ? chosen : (games[0] ?? null)
}

/** A post on its way, or one that did not get there: it waits until the player sends it again or throws it away. */
export type PendingPost = { readonly id: string; readonly draft: PostDraft } & (
  | { readonly status: 'posting' }
  | {
      readonly status: 'failed'
      readonly message: string
      /** The service would refuse these clips again, so others must be chosen. */
      readonly needsOthers?: boolean
      /** The page was closed before the answer came, so the service may have made the post. */
      readonly isUnsure?: boolean
    }
)

const failureKeys: Readonly<Partial<Record<CloudPostFailure, string>>> = {
  'out-of-storage': 'postFlow.errors.outOfStorage',
  'already-posted': 'postFlow.errors.alreadyPosted',
  gone: 'postFlow.errors.gone',
  'too-many': 'postFlow.errors.tooMany',
}

const bodyOf = (caption: string, gameName: string | null) => ({
  ...(caption && { caption }),
  ...(gameName ? { gameName } : { noGame: true }),
})

/** From the player's cloud to the feed. What was written is never lost: it waits for another try, also after a reload. */
export const usePostFlowStore = defineStore('post-flow', () => {
  const cloud = useCloudClipApi()
  const toast = useKestovaToast()
  const outbox = useOutbox()

  const { isPosting: visible } = storeToRefs(useContentCreateStore())
  /** What the dialog begins with. */
  const restoreDraft = shallowRef<PostDraft | null>(null)
  /** Newest first. */
  const pending = shallowRef<readonly PendingPost[]>([])

  outbox.recall<PostDraft>('flow', (draft, id) =>
    put({ id, draft, status: 'failed', isUnsure: true, message: appTranslate('postFlow.unsure.body') }),
  )
  outbox.onChangedElsewhere((isLeft) => {
    pending.value = pending.value.filter(({ id, status }) => status === 'posting' || isLeft(id))
  })

  let openFeeds = 0
  /** The failed post that the dialog shows again. */
  let restored: string | undefined

  function close() {
    visible.value = false
    restoreDraft.value = null
    restored = undefined
  }

  const remove = (id: string) => (pending.value = pending.value.filter((each) => each.id !== id))

  function put(post: PendingPost) {
    const isKnown = pending.value.some(({ id }) => id === post.id)
    pending.value = isKnown
      ? pending.value.map((each) => (each.id === post.id ? post : each))
      : [post, ...pending.value]
  }

  function onPosted(post: Post) {
    const run = () => void usePostFlowStore().router.push(postPath(post))
    toast.showSuccess(appTranslate('postFlow.posted.toast'), { label: appTranslate('postFlow.posted.view'), run })
  }

  /** Shows a failed post in the dialog, unless another one is being written there. */
  function reopen({ id, draft }: PendingPost) {
    if (visible.value) return
    restored = id
    restoreDraft.value = draft
    visible.value = true
  }

  function onFailed(id: string, draft: PostDraft, failure: CloudPostFailure) {
    const message = appTranslate(failureKeys[failure] ?? 'postFlow.failed.body')
    const needsOthers = failure === 'already-posted' || draft.clips.length === 0
    const post = { id, draft, status: 'failed', message, needsOthers } as const
    put(post)
    if (openFeeds > 0) return
    toast.showError(message)
    reopen(post)
  }

  async function withoutGone(draft: PostDraft): Promise<PostDraft> {
    const answers = await Promise.all(draft.clips.map(({ cloudClipId }) => cloud.find(cloudClipId)))
    const clips = draft.clips.filter((_, place) => answers[place]?.status !== 'not-found')
    return { ...draft, clips, gameName: gameOfPost(clips, draft.gameName) }
  }

  async function publish(draft: PostDraft) {
    const caption = draft.caption.trim()
    const clipIds = draft.clips.map(({ cloudClipId }) => cloudClipId)
    const answer = await postCloudClips(clipIds, { caption }, (settledIds, requestKey) =>
      cloud.publishClipsAsPost(settledIds, bodyOf(caption, draft.gameName), requestKey),
    )
    return answer.status === 'gone' ? { ...answer, left: await withoutGone(draft) } : answer
  }

  async function send(id: string, draft: PostDraft) {
    put({ id, draft, status: 'posting' })
    const answer = await outbox.send({
      id,
      form: 'flow',
      draft: { ...draft, clips: draft.clips.map(withoutManifest) },
      clipCount: draft.clips.length,
      publish: () => publish(draft),
    })
    if (answer && answer.status !== 'ok') return onFailed(id, 'left' in answer ? answer.left : draft, answer.status)
    remove(id)
    if (answer) onPosted(answer.post as Post)
  }

  onSessionEnd('post flow', () => {
    close()
    pending.value = []
  })

  return {
    visible,
    restoreDraft,
    pending,
    open() {
      visible.value = true
    },
    close,
    /** While a feed is open it shows how posting goes; answers how to say that it is closed. */
    attachFeed() {
      let isAttached = true
      openFeeds += 1
      return () => {
        if (isAttached) openFeeds -= 1
        isAttached = false
      }
    },
    async submit(draft: PostDraft) {
      const id = restored ?? crypto.randomUUID()
      close()
      await send(id, draft)
    },
    async retry(post: PendingPost) {
      if (post.status !== 'failed' || !pending.value.includes(post)) return
      if (post.needsOthers) reopen(post)
      else await send(post.id, post.draft)
    },
    discard({ id }: PendingPost) {
      remove(id)
      outbox.discard(id)
    },
  }
})
