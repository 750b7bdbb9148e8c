import { computed, onScopeDispose, reactive, ref, shallowRef, watch } from 'vue'
import { useI18n } from 'vue-i18n'
import type { LibraryClip } from '../../../../shared/records/library.ts'
import { productEvents } from '../../../core/analytics/product-events.ts'
import { useGuestGate } from '../../../core/session/guest-gate.ts'
import { onSessionEnd } from '../../../core/session/teardown.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import { megabytes, megabytesRoundedUp, type StorageUse } from '../../../domain/captures/formats.ts'
import { isClip, isVod, type LibraryItem } from '../../../domain/captures/items.ts'
import { type CloudClip, MAX_CLIP_SEC, MAX_POST_BYTES } from '../../../domain/cloud/index.ts'
import { pickOfDetected } from '../../../domain/games/game-pick.ts'
import { postClipAction } from '../../../domain/posts/compose/post-clip.ts'
import type { PostStatus } from '../../../domain/posts/compose/post-details.ts'
import { postOnce } from '../../../domain/posts/post-once.ts'
import { usePostsApi } from '../../../domain/posts/posts-api.ts'
import { type CloudActions, STATUS_NO_ROOM } from '../cloud/cloud-actions.ts'
import type { CloudCopies } from '../cloud/cloud-copies.ts'
import type { Questions } from '../dialogs/questions.ts'
import type { LocalCaptures } from '../disk/local-captures.ts'
import type { FileEdits } from '../editing/file-edits.ts'
import type { Viewer } from '../editing/viewer.ts'
import { failedPostsOf, wordsOf } from './failed-posts.ts'
import { sendClip, sendScreenshot, titleOf, type CapturePost, type PostOutcome } from './send-post.ts'
import { useStagedUploads } from './staged-uploads.ts'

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

/** Posts that failed after their dialog was closed. They are opened again as they were written, on any page. */
const unsent = shallowRef<readonly CapturePost[]>([])
/** The player whose stored failed posts were already added to `unsent`. */
let broughtBackFor: string | undefined
onSessionEnd('unsent posts', () => {
  unsent.value = []
  broughtBackFor = undefined
})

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

  const draft = shallowRef<CapturePost>()
  /** The clip that is being posted, if it is only in the cloud. */
  const cloudClip = shallowRef<{ record: CloudClip; item: LibraryItem }>()
  const storage = shallowRef<StorageUse>()
  /** Ids of captures that are being posted, even if the dialog is closed. */
  const sending = ref<readonly string[]>([])
  let renaming: Promise<unknown> | undefined

  async function refreshStorage() {
    const answer = await postsApi.getMyStorageUsage()
    storage.value = answer.status === 'ok' ? answer.data : undefined
  }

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
    const left = draft.value
    draft.value = undefined
    if (!left || left.isPosting) return
    uploads.abandon(left.upload)
    if (cloud.userId.value) failedPostsOf(cloud.userId.value).forget(left.item.id)
  }

  function start(item: LibraryItem) {
    if (isVod(item) || !gate.requireAccount('post', postClipAction(item.id))) return
    if (cloudActions.isSaving(item.id)) return toast.showInfo(t('pages.captures.cloudBusy'))
    if (sending.value.includes(item.id)) return toast.showInfo(t('pages.captures.postBusy'))
    if (edits.isBusy(item.id) || (isClip(item) && tellOversize(item))) return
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
    const change = local.setClipTitle(current.item.id, title).catch(() => undefined)
    renaming = change
    const clip = await change
    if (clip) current.item = clip
    else toast.showError(t('pages.captures.rename.failed'))
  }

  async function publish(current: CapturePost, requestKey: string, isSameUser: () => boolean): Promise<PostOutcome> {
    const { item } = current
    if (!isClip(item)) return sendScreenshot(local, item, current, requestKey)
    current.upload ??= uploads.start(item.id)
    const outcome = await sendClip(local, current.upload, current, {
      requestKey,
      isSameUser,
      onDirect: () => toast.showInfo(text('stagingFallback')),
    })
    if (outcome.ok) current.upload = undefined // it can only be published once
    // The next try needs the clip to be uploaded again.
    if (isSameUser() && current.upload?.state === 'failed') current.upload = uploads.start(item.id)
    return outcome
  }

  async function send(current: CapturePost, isSameUser: () => boolean): Promise<PostOutcome> {
    await renaming
    const { item } = current
    const caption = current.caption.trim()
    const thing = { id: `capture ${item.id}`, version: `${item.mediaUrl} ${isClip(item) && item.muted}` }
    const words = isClip(item) ? { caption, title: titleOf(current) ?? '' } : { caption }
    const outcome = await postOnce(thing, words, (requestKey) => publish(current, requestKey, isSameUser))
    return outcome ?? { ok: false, status: 0 }
  }

  function onPosted(current: CapturePost) {
    productEvents.postPublished('desktop_library', isClip(current.item) ? 1 : 0)
    toast.showSuccess(text(isClip(current.item) ? 'successClip' : 'successSnip'))
    if (draft.value === current) {
      draft.value = undefined
      viewer.close()
    }
    void Promise.all([refreshStorage(), cloud.load()])
  }

  function onRefused(current: CapturePost, { status, textKey, message }: PostOutcome & { ok: false }) {
    toast.showError(textKey ? text(textKey) : (message ?? text('error')))
    if (status === STATUS_NO_ROOM) void refreshStorage()
    if (draft.value !== current) unsent.value = [...unsent.value, current]
  }

  async function post() {
    const current = draft.value
    if (!current || current.isPosting) return
    const userId = cloud.userId.value
    const isSameUser = () => userId === cloud.userId.value
    current.isPosting = true
    sending.value = [...sending.value, current.item.id]
    const outcome = await send(current, isSameUser)
    sending.value = sending.value.filter((id) => id !== current.item.id)
    current.isPosting = false
    if (userId && outcome.ok) failedPostsOf(userId).forget(current.item.id)
    else if (userId) failedPostsOf(userId).keep(wordsOf(current))
    if (!isSameUser()) return
    if (outcome.ok) onPosted(current)
    else onRefused(current, outcome)
  }

  watch(
    [cloud.userId, local.loading],
    ([userId, isLoading]) => {
      if (!userId || isLoading || broughtBackFor === userId) return
      broughtBackFor = userId
      const items = [...local.clips.value, ...local.screenshots.value]
      unsent.value = failedPostsOf(userId)
        .list()
        .flatMap(({ id, ...words }) => {
          const item = items.find((each) => each.id === id)
          return item ? [reactive({ ...words, item, upload: undefined, isPosting: false })] : []
        })
    },
    { immediate: true },
  )
  watch(
    [unsent, draft],
    ([[first, ...others], open]) => {
      if (!first || open) return
      draft.value = first
      unsent.value = others
    },
    { immediate: true },
  )
  watch(cloud.userId, () => {
    close()
    cloudClip.value = undefined
  })
  onScopeDispose(close)

  const status = computed<PostStatus | undefined>(() => {
    const upload = draft.value?.upload
    if (!upload) return undefined
    const { state, percent, failure } = upload
    if (state === 'failed') {
      return { text: text(failure?.status === STATUS_NO_ROOM ? 'outOfStorage' : 'stagingFailed'), tone: 'warn' }
    }
    if (state === 'staged') return { text: text('ready'), tone: 'done' }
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
    rename,
    post,
    /** Called by "Post" on a card or in the viewer. */
    request(item: LibraryItem) {
      const record = item.filePath ? undefined : cloud.recordOf(item)
      if (!record || !cloud.entryOf(item)?.postable) return start(item)
      if (gate.requireAccount('post', postClipAction(item.id))) cloudClip.value = { record, item }
    },
  }
}
export type PostComposer = ReturnType<typeof usePostComposer>
