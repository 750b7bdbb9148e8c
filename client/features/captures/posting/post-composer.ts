/*
 * Holds the state of the dialog that turns one capture into a post, and carries that post to its
 * result. `request` chooses between a cloud clip and `start`, which opens a draft and begins a
 * clip's upload. `post` sends the draft through the outbox, `send` and `publish`, and ends in
 * `onPosted` or `onRefused`. The dialog and the sending are separate: `draft` is what is open,
 * `sending` holds the ids on their way, so closing the dialog doesn't stop a post. Refused posts
 * whose dialog is gone wait in `unsent`.
 */
import { computed, onScopeDispose, reactive, ref, shallowRef, watch } from 'vue'
import { useI18n } from 'vue-i18n'
import type { LibraryClip } from '../../../../shared/records/library.ts'
import { watchPlayer } from '../../../core/service/http.ts'
import { useGuestGate } from '../../../core/session/guest-gate.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import { megabytes, megabytesRoundedUp, type StorageUse } from '../../../domain/captures/formats.ts'
import { isClip, isVod, type LibraryItem } from '../../../domain/captures/items.ts'
import { type CloudClip, MAX_CLIP_SEC, MAX_POST_BYTES } from '../../../domain/cloud/index.ts'
import { pickOfDetected } from '../../../domain/games/game-pick.ts'
import { type ClipPostDraft, postClipAction } from '../../../domain/posts/compose/post-clip.ts'
import type { PostStatus } from '../../../domain/posts/compose/post-details.ts'
import { useOutbox } from '../../../domain/posts/outbox.ts'
import { postOnce } from '../../../domain/posts/post-once.ts'
import { usePostsApi } from '../../../domain/posts/posts-api.ts'
import { type CloudActions, STATUS_NO_ROOM } from '../cloud/cloud-actions.ts'
import type { CloudCopies } from '../cloud/cloud-copies.ts'
import type { Questions } from '../dialogs/questions.ts'
import type { LocalCaptures } from '../disk/local-captures.ts'
import type { FileEdits } from '../editing/file-edits.ts'
import type { Viewer } from '../editing/viewer.ts'
import {
  sendClip,
  sendScreenshot,
  titleOf,
  type CapturePost,
  type PostOutcome,
  type PostRefusal,
  type PostWords,
} from './send-post.ts'
import { type StagedUpload, useStagedUploads } from './staged-uploads.ts'

/** Recordings are a little longer than requested, because they end with a whole frame. */
const LENGTH_TOLERANCE_SEC = 1
const SECONDS_A_MINUTE = 60

interface PostComposerOptions {
  local: LocalCaptures
  cloud: CloudCopies
  viewer: Viewer
  questions: Questions
  edits: FileEdits
  cloudActions: CloudActions
}

/** `id` is that of its capture, which the library may not have listed yet. */
type UnsentPost = PostWords & { readonly id: string; readonly upload?: StagedUpload | undefined }

/**
 * Posts captures on this PC. The clip is uploaded while the player is still writing, so that "Post" only has to publish
 * it.
 */
export function usePostComposer({ local, cloud, viewer, questions, edits, cloudActions }: PostComposerOptions) {
  const { t, locale } = useI18n()
  const text = (name: string, values = {}) => t(`pages.captures.upload.${name}`, values)
  const toast = useKestovaToast()
  const gate = useGuestGate()
  const postsApi = usePostsApi()
  const uploads = useStagedUploads(local)
  const outbox = useOutbox()

  // Holds a reactive object, so its fields can be edited in place, while comparing the object
  // itself tells whether the same dialog is still open.
  const draft = shallowRef<CapturePost>()
  /** The clip that is being posted, if it is only in the cloud. */
  const cloudClip = shallowRef<CloudClip>()
  /** Posts that could not be sent. They are opened again as they were written, once no other one is open. */
  const unsent = shallowRef<readonly UnsentPost[]>([])
  // Undefined until the service has answered, and again after an answer that isn't ok.
  const storage = shallowRef<StorageUse>()
  /** Ids of captures that are being posted, even if the dialog is closed. */
  const sending = ref<readonly string[]>([])
  // The latest rename. `send` waits for it, so that the post gets the new title.
  let renaming: Promise<unknown> | undefined

  async function refreshStorage() {
    const answer = await postsApi.getMyStorageUsage()
    storage.value = answer.status === 'ok' ? answer.data : undefined
  }

  // The source is a boolean, so progress updates of the upload don't cause requests; only a change
  // to "no room" does.
  watch(
    () => draft.value?.upload?.failure?.status === STATUS_NO_ROOM,
    (isFull) => isFull && refreshStorage(),
  )

  // Returns true if the clip can't be posted, after telling the player why. Size wins if both
  // limits are exceeded, and an unknown length counts as 0 and passes.
  function tellOversize(clip: LibraryClip): boolean {
    const isTooBig = clip.fileSize > MAX_POST_BYTES
    const isTooLong = (clip.durationSec ?? 0) > MAX_CLIP_SEC + LENGTH_TOLERANCE_SEC
    if (!isTooBig && !isTooLong) return false
    const sizes = {
      size: megabytesRoundedUp(clip.fileSize, locale.value),
      limit: megabytes(MAX_POST_BYTES, locale.value),
    }
    questions.ask(() => ({
      title: t(`pages.captures.oversize.${isTooBig ? 'title' : 'titleTooLong'}`),
      texts: [
        isTooBig
          ? t('pages.captures.oversize.body', sizes)
          : t('pages.captures.oversize.bodyTooLong', { minutes: MAX_CLIP_SEC / SECONDS_A_MINUTE }),
      ],
      cancel: t('pages.captures.oversize.dismiss'),
      choices: [],
    }))
    return true
  }

  /** Closes the dialog. A post that is being published continues. */
  function close() {
    // The draft is cleared first in either case. If it is being posted, its upload and its outbox
    // entry must stay, because the running post still needs them.
    const left = draft.value
    draft.value = undefined
    if (!left || left.isPosting) return
    uploads.abandon(left.upload)
    outbox.discard(left.item.id)
  }

  /** An earlier try is not sent again. */
  const discard = () => draft.value && outbox.discard(draft.value.item.id)

  // Each check that fails leaves the dialog that is open now untouched.
  function start(item: LibraryItem) {
    if (isVod(item) || !gate.requireAccount('post', postClipAction(item.id))) return
    if (cloudActions.isSaving(item.id)) return toast.showInfo(t('pages.captures.cloudBusy'))
    if (sending.value.includes(item.id)) return toast.showInfo(t('pages.captures.postBusy'))
    if (edits.isBusy(item.id) || (isClip(item) && tellOversize(item))) return
    // The previous draft is given up only here, when nothing can stop the new one from opening.
    close()
    draft.value = reactive({
      item,
      caption: isClip(item) ? '' : (pickOfDetected(item.game)?.name ?? ''),
      includeTitle: true,
      game: undefined,
      coverSeconds: undefined,
      upload: isClip(item) ? uploads.start(item.id) : undefined,
      isPosting: false,
    })
    void refreshStorage()
  }

  async function rename(title: string) {
    const current = draft.value
    if (!current) return
    // A failure becomes undefined, which leads to the toast here and keeps `send` from failing
    // when it waits for the same promise.
    const change = local.setClipTitle(current.item.id, title).catch(() => undefined)
    renaming = change
    const clip = await change
    if (clip) current.item = clip
    else toast.showError(t('pages.captures.rename.notStored'))
  }

  // Makes one try under the given request key. A clip without an upload, such as one recalled from
  // the outbox, starts it here.
  async function publish(current: CapturePost, requestKey: string, isSamePlayer: () => boolean): Promise<PostOutcome> {
    const { item } = current
    if (!isClip(item)) return sendScreenshot(local, item, current, requestKey)
    current.upload ??= uploads.start(item.id)
    const outcome = await sendClip(local, current.upload, current, {
      requestKey,
      isSamePlayer,
      onDirect: () => toast.showInfo(text('stagingFallback')),
    })
    if (outcome.status === 'ok') current.upload = undefined // it can only be published once
    // The next try needs the clip to be uploaded again.
    if (isSamePlayer() && current.upload?.state === 'failed') current.upload = uploads.start(item.id)
    return outcome
  }

  async function send(current: CapturePost): Promise<PostOutcome> {
    // Taken before the first wait, so that a change of player during the rename or the upload is
    // noticed.
    const isSamePlayer = watchPlayer()
    await renaming
    // Read after the rename has ended, because `rename` replaces the item of the draft.
    const { item } = current
    const caption = current.caption.trim()
    // Muting a clip changes the end of the version from `false` to `true`, so the edited clip
    // isn't taken for the same thing.
    const thing = { id: `capture ${item.id}`, version: `${item.mediaUrl} ${isClip(item) && item.muted}` }
    const words = isClip(item) ? { caption, title: titleOf(current) ?? '' } : { caption }
    const outcome = await postOnce(thing, words, (requestKey) => publish(current, requestKey, isSamePlayer))
    // No outcome counts as an error without a text, for which `onRefused` shows the general one.
    return outcome ?? { status: 'error' }
  }

  function onPosted(current: CapturePost) {
    toast.showSuccess(text(isClip(current.item) ? 'successClip' : 'successSnip'))
    // The player may have closed this dialog or opened another meanwhile, and then neither that
    // dialog nor the viewer may be closed.
    if (draft.value === current) {
      draft.value = undefined
      viewer.close()
    }
    void refreshStorage()
  }

  function onRefused(current: CapturePost, { status, textKey, message }: PostRefusal) {
    toast.showError(textKey ? text(textKey) : (message ?? text('error')))
    if (status === 'no-room') void refreshStorage()
    // An open dialog still shows what was written. Otherwise the draft is kept here, with its
    // upload, for the watcher that reopens it.
    if (draft.value !== current) unsent.value = [...unsent.value, { ...current, id: current.item.id }]
  }

  async function post() {
    const current = draft.value
    if (!current || current.isPosting) return
    const { item, caption, includeTitle, game, coverSeconds } = current
    // Set before anything is awaited: a second press then returns early, and `close` leaves the
    // upload alone.
    current.isPosting = true
    sending.value = [...sending.value, item.id]
    const outcome = await outbox.send({
      id: item.id,
      form: 'capture',
      draft: { caption, includeTitle, game, coverSeconds } satisfies PostWords,
      clipCount: isClip(item) ? 1 : 0,
      publish: () => send(current),
    })
    sending.value = sending.value.filter((id) => id !== item.id)
    current.isPosting = false
    if (outcome?.status === 'ok') onPosted(current)
    else if (outcome) onRefused(current, outcome)
  }

  function forget() {
    close()
    cloudClip.value = undefined
    unsent.value = []
  }
  // `before` is empty at a first sign-in, which keeps the draft; signing out or switching players
  // drops everything. It runs synchronously, so nothing of the old player is left when the next
  // step runs.
  watch(cloud.userId, (_, before) => before && forget(), { flush: 'sync' })
  outbox.recall<PostWords>('capture', (words, id) => (unsent.value = [...unsent.value, { ...words, id }]))
  outbox.recall<ClipPostDraft>('clip', ({ clip }) => (cloudClip.value ??= clip))
  // Reopens unsent posts one at a time. It also follows the library, because a capture may be
  // listed later than its post is recalled: with posts for a and b and only b listed, b opens and
  // a waits.
  watch(
    [unsent, draft, cloudClip, local.clips, local.screenshots],
    () => {
      if (unsent.value.length === 0 || draft.value || cloudClip.value) return
      const items = new Map([...local.clips.value, ...local.screenshots.value].map((item) => [item.id, item]))
      const next = unsent.value.find(({ id }) => items.has(id))
      const item = next && items.get(next.id)
      if (!item) return
      unsent.value = unsent.value.filter((each) => each !== next)
      // The order matters: a kept upload replaces the undefined one, while the library's current
      // item and `isPosting: false` replace what was stored.
      draft.value = reactive({ upload: undefined, ...next, item, isPosting: false })
    },
    { immediate: true },
  )
  onScopeDispose(close)

  const status = computed<PostStatus | undefined>(() => {
    const upload = draft.value?.upload
    if (!upload) return undefined
    const { state, percent, failure } = upload
    if (state === 'failed') {
      return { text: text(failure?.status === STATUS_NO_ROOM ? 'outOfStorage' : 'stagingFailed'), tone: 'warn' }
    }
    if (state === 'staged') return { text: text('ready'), tone: 'done' }
    // Everything has been sent, but the host hasn't confirmed the upload yet, so it can't be
    // called ready.
    if (percent === 100) return { text: text('finalizing'), progress: percent }
    return { text: percent > 0 ? text('uploading', { percent }) : text('preparing'), progress: percent }
  })

  return {
    draft,
    cloudClip,
    storage,
    status,
    /** Whether the item's file is in use, because it is being uploaded or posted. */
    isComposing: (itemId: string) => draft.value?.item.id === itemId || sending.value.includes(itemId),
    start,
    close,
    discard,
    rename,
    post,
    /** Called by "Post" on a card or in the viewer. */
    request(item: LibraryItem) {
      // A capture with a file on this PC is posted from there, even if it has a cloud copy too.
      const record = item.filePath ? undefined : cloud.recordOf(item)
      if (!record || !cloud.entryOf(item)?.postable) return start(item)
      if (gate.requireAccount('post', postClipAction(item.id))) cloudClip.value = record
    },
  }
}
export type PostComposer = ReturnType<typeof usePostComposer>
