/*
 * Keeps the list of files that the player sends to the cloud and uploads them one at a time.
 * Adding or retrying marks an item as queued and starts the pump, which takes the first queued
 * item until none is left, and then announces all that arrived in one toast. The items, the
 * running upload and the batch are shared between these steps. A session counter, raised at each
 * sign-out, lets an upload that outlives its session see that its result no longer counts.
 */
import { defineStore } from 'pinia'
import { computed, reactive, ref, shallowRef } from 'vue'
import { createSpacedQueue } from '../../../core/service/spaced-queue.ts'
import { useGuestGate } from '../../../core/session/guest-gate.ts'
import { onSessionEnd } from '../../../core/session/teardown.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import { getAppI18n } from '../../../i18n/index.ts'
import { canPostCloudClip, type CloudClip } from '../../cloud/cloud-clip.ts'
import { MAX_CLIP_SEC } from '../../cloud/cloud-limits.ts'
import { usePostFlowStore } from '../../posts/post-flow.ts'
import { filmLength } from './film-length.ts'
import { uploadFileToCloud, type WebUpload } from './send-file.ts'
import { uploadMediaType } from './upload-files.ts'

/** How much longer than its stated length a film may be. */
const LENGTH_TOLERANCE_SEC = 1
const GAP_MS = 1100

type UploadFailure = 'unsupported' | 'tooLarge' | 'tooLong' | 'noRoom' | 'busy' | 'connection'

type UploadState =
  | { status: 'queued' }
  | { status: 'uploading'; /** From 0 to 1. */ progress: number }
  | { status: 'done'; /** The library had the very same file. */ alreadyHeld: boolean }
  | { status: 'failed'; failure: UploadFailure }

export interface QueuedUpload {
  readonly key: number
  readonly file: File
  readonly name: string
  readonly isVideo: boolean
  /** Empty for files that cannot be shown. */
  readonly previewUrl: string
  state: UploadState
}

/**
 * These lie in the file itself, so sending the same file again would end the same way.
 */
const FINAL: ReadonlySet<UploadFailure> = new Set(['unsupported', 'tooLarge', 'tooLong'])
export const mayRetry = ({ state }: QueuedUpload) => state.status === 'failed' && !FINAL.has(state.failure)

/**
 * A status without an entry, such as "failed", becomes "connection" in settle.
 */
const failureOf: Readonly<Partial<Record<WebUpload['status'], UploadFailure>>> = {
  unsupported: 'unsupported',
  'too-large': 'tooLarge',
  'no-room': 'noRoom',
  busy: 'busy',
}

const translate = (key: string, count: number): string => getAppI18n().global.t(key, { count }, count)

/** Begins a post with a clip that has just arrived. */
function postOne(clip: CloudClip) {
  const flow = usePostFlowStore()
  // The draft has to be in place before the flow opens. A clip that may not be posted leaves it
  // untouched, and the flow opens all the same.
  if (canPostCloudClip(clip)) {
    flow.restoreDraft = { clips: [clip], caption: '', gameName: clip.gameName ?? null }
  }
  flow.open()
}

/** Files on their way from this device to the player's cloud, one at a time, whatever page is open. */
export const useContentUploadStore = defineStore('content-upload', () => {
  const gate = useGuestGate()
  const toast = useKestovaToast()

  const visible = ref(false)
  const items = ref<QueuedUpload[]>([])
  /** Clips that came here since the player signed in. */
  const fresh = shallowRef<ReadonlySet<string>>(new Set())
  /** Grows with each batch that has arrived, so that lists can watch it. */
  const landed = ref(0)
  const uploading = computed(() =>
    items.value.some(({ state }) => state.status === 'queued' || state.status === 'uploading'),
  )

  const runSpaced = createSpacedQueue(GAP_MS)
  let lastKey = 0
  let isRunning = false
  let running: { key: number; abort: AbortController } | undefined
  let batch: CloudClip[] = []
  /** Grows with each sign-out, so that uploads from before it can be recognised. */
  let session = 0

  // Object URLs hold on to their file until they are revoked, so items leave the list only through
  // here.
  function forget(gone: readonly QueuedUpload[]) {
    for (const { previewUrl } of gone) if (previewUrl) URL.revokeObjectURL(previewUrl)
    items.value = items.value.filter((item) => !gone.includes(item))
  }

  // A file of an unknown type is listed too, but as failed from the start and without a preview;
  // the pump picks only queued items and so passes it over.
  function itemOf(file: File): QueuedUpload {
    const type = uploadMediaType(file)
    return reactive({
      key: lastKey++,
      file,
      name: file.name,
      isVideo: type?.startsWith('video/') ?? false,
      previewUrl: type ? URL.createObjectURL(file) : '',
      state: type ? { status: 'queued' } : { status: 'failed', failure: 'unsupported' },
    })
  }

  // Only a newly stored clip joins the batch and the fresh ones. A file that the library already
  // held is done, yet isn't announced.
  function settle(item: QueuedUpload, result: WebUpload) {
    if (result.status === 'uploaded') {
      item.state = { status: 'done', alreadyHeld: false }
      // A new set each time, because a shallow ref doesn't notice a change inside the old one.
      fresh.value = new Set(fresh.value).add(result.clip.cloudClipId)
      batch.push(result.clip)
    } else if (result.status === 'already-in-library') {
      item.state = { status: 'done', alreadyHeld: true }
    } else {
      item.state = { status: 'failed', failure: failureOf[result.status] ?? 'connection' }
    }
  }

  async function upload(item: QueuedUpload) {
    const mine = session
    const abort = new AbortController()
    const { signal } = abort
    // Set before the first wait, so that the upload can be cancelled while the film's length is
    // still being read.
    running = { key: item.key, abort }
    item.state = { status: 'uploading', progress: 0 }
    const durationSec = item.isVideo ? await filmLength(item.previewUrl) : undefined
    if (signal.aborted) return
    // A length that the browser couldn't tell is undefined and passes; the file is then sent
    // without one.
    if (durationSec !== undefined && durationSec > MAX_CLIP_SEC + LENGTH_TOLERANCE_SEC) {
      item.state = { status: 'failed', failure: 'tooLong' }
      return
    }
    const onProgress = (sent: number, total: number) => {
      // The check skips progress that comes after the item has settled. A total of zero gives 0
      // instead of NaN.
      if (item.state.status === 'uploading') item.state.progress = total > 0 ? sent / total : 0
    }
    const result = await runSpaced(() => uploadFileToCloud(item.file, { durationSec, signal, onProgress }))
    // If the player cancelled too late, the clip has arrived anyway, and is listed.
    if (result.status === 'aborted' || mine !== session) return
    settle(item, result)
  }

  function announce() {
    const arrived = batch
    batch = []
    if (arrived.length === 0) return
    landed.value += 1
    const films = arrived.filter(({ mediaKind }) => mediaKind === 'VIDEO')
    // Two films and a picture make "mixed"; films alone make "clips", pictures alone "shots".
    const kind = films.length === arrived.length ? 'clips' : films.length === 0 ? 'shots' : 'mixed'
    // With several films, the toast's button posts the first; without any, the toast has no
    // button.
    const [film] = films
    const action = film && { label: translate('pages.content.upload.postOne', 1), run: () => postOne(film) }
    toast.showSuccess(translate(`pages.content.upload.landed.${kind}`, arrived.length), action)
  }

  // A call during a run returns at once. The running loop searches the list anew after each
  // upload, and so finds what was added meanwhile.
  async function pump() {
    if (isRunning) return
    isRunning = true
    const mine = session
    for (;;) {
      const next = items.value.find(({ state }) => state.status === 'queued')
      if (!next || mine !== session) break
      await upload(next)
      if (running?.key === next.key) running = undefined
    }
    isRunning = false
    // After a sign-out the old loop announces nothing. It starts a new one, because files added in
    // the meantime found isRunning set and are still waiting.
    if (mine === session) announce()
    else void pump()
  }

  onSessionEnd('content upload', () => {
    // The new number makes both the running upload and its loop stop counting as current. The
    // counter for lists, landed, keeps its value.
    session += 1
    running?.abort.abort()
    forget(items.value)
    fresh.value = new Set()
    batch = []
    visible.value = false
  })

  return {
    visible,
    items,
    fresh,
    landed,
    uploading,
    open() {
      if (gate.requireSignIn('cloud')) visible.value = true
    },
    /** What is not done yet goes on. */
    close() {
      visible.value = false
      forget(items.value.filter(({ state }) => state.status === 'done'))
    },
    add(files: Iterable<File>) {
      items.value.push(...Array.from(files, itemOf))
      void pump()
    },
    remove(key: number) {
      // The item leaves the list at once; the loop goes on to the next when the aborted upload
      // returns.
      if (running?.key === key) running.abort.abort()
      forget(items.value.filter((item) => item.key === key))
    },
    retry(key: number) {
      const item = items.value.find((each) => each.key === key)
      if (!item || !mayRetry(item)) return
      // The item keeps its place in the list, so it goes before queued files that stand further
      // down.
      item.state = { status: 'queued' }
      void pump()
    },
  }
})
