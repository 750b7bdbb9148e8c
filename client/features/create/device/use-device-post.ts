import { useObjectUrl } from '@vueuse/core'
import { computed, ref, shallowRef } from 'vue'
import { useI18n } from 'vue-i18n'
import { pictureAsJpeg } from '../../../core/service/picture-as-jpeg.ts'
import { withoutTraces } from '../../../core/service/without-traces.ts'
import { useBegun } from '../../../core/session/begun.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import { contentHash } from '../../../domain/library/upload/upload-files.ts'
import { type DevicePostFailure, MAX_DIRECT_POST_BYTES } from '../../../domain/cloud/index.ts'
import { useOutbox } from '../../../domain/posts/outbox.ts'
import { postOnce } from '../../../domain/posts/post-once.ts'
import { usePostsApi } from '../../../domain/posts/posts-api.ts'

const VIDEO_TYPES = new Set(['video/mp4', 'video/webm', 'video/ogg', 'video/quicktime'])
const PICTURE_TYPES = new Set(['image/jpeg', 'image/png', 'image/gif', 'image/webp'])

/** Phones store photos as HEIC, and some systems don't tell their type. */
const isOtherPicture = ({ type, name }: File) => type.startsWith('image/') || /\.hei[cf]$/i.test(name)

const failureKeys: Readonly<Record<DevicePostFailure, string>> = {
  'too-large': 'social.postFromLibrary.tooLarge',
  unsupported: 'social.postFromLibrary.unsupported',
  'limit-reached': 'social.postFromLibrary.limitReached',
  'storage-full': 'social.postFromLibrary.storageFull',
  error: 'social.postFromLibrary.failed',
}

/** A page can't open a file again by itself, so only its name waits with the text. */
interface DeviceDraft {
  readonly caption: string
  readonly name: string
}

/** Posts a file from this device directly, without the cloud library. */
export function useDevicePost() {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const { createPostFromDevice } = usePostsApi()
  const outbox = useOutbox()

  let id: string = crypto.randomUUID()
  const file = shallowRef<File>()
  /** The file of a post that an earlier visit could not send, until the player picks it again. */
  const missingFile = ref<string>()
  const preview = useObjectUrl(file)
  const caption = ref('')
  /** Undefined while nothing is being sent. */
  const percent = ref<number>()
  const isVideo = computed(() => VIDEO_TYPES.has(file.value?.type ?? ''))

  const isOpen = computed(() => file.value !== undefined || missingFile.value !== undefined)
  /** A phone may drop the page whenever another program comes to the front, for example with a call. */
  const begun = useBegun('device post', () =>
    isOpen.value && caption.value.trim() ? { caption: caption.value } : undefined,
  )

  async function choose(chosen: File) {
    const isFilm = VIDEO_TYPES.has(chosen.type)
    if (isFilm && chosen.size > MAX_DIRECT_POST_BYTES) return toast.showError(t(failureKeys['too-large']))
    const isTaken = isFilm || PICTURE_TYPES.has(chosen.type)
    const taken = isTaken ? chosen : isOtherPicture(chosen) ? await pictureAsJpeg(chosen) : undefined
    if (!taken) return toast.showError(t(failureKeys.unsupported))
    file.value = taken
    if (missingFile.value === undefined) caption.value = begun.take()?.caption ?? ''
    missingFile.value = undefined
  }

  function cancel() {
    if (percent.value !== undefined) return
    outbox.discard(id)
    id = crypto.randomUUID()
    file.value = undefined
    missingFile.value = undefined
  }

  outbox.recall<DeviceDraft>('device', (left, leftId) => {
    if (file.value || missingFile.value !== undefined) return
    id = leftId
    caption.value = begun.take()?.caption ?? left.caption // it may have been changed after the last try
    missingFile.value = left.name
  })

  const onProgress = (share: number) => (percent.value = Math.round(share * 100))

  async function publish(chosen: File) {
    const { name, size, lastModified } = chosen
    // Recognises the file by its content, because phones give it another name and time whenever it is chosen.
    const thing = { id: `file ${(await contentHash(chosen)) ?? [name, size, lastModified]}` }
    const words = caption.value.trim()
    const answer = await postOnce(thing, { caption: words }, async (requestKey) => {
      const sent = await withoutTraces(chosen).catch((error: unknown) => {
        console.warn('Error preparing a file:', error) // without a connection, the page can't load what it needs for it
        return 'error' as const
      })
      if (sent === undefined || sent === 'error') return { status: sent ?? ('unsupported' as const) }
      const made = await createPostFromDevice(sent, words, onProgress, requestKey)
      return made.status === 'ok' ? { ...made, post: made.data } : made
    })
    return answer ?? { status: 'error' as const }
  }

  async function post() {
    const chosen = file.value
    if (!chosen || percent.value !== undefined) return
    percent.value = 0
    const answer = await outbox.send({
      id,
      form: 'device',
      draft: { caption: caption.value, name: chosen.name } satisfies DeviceDraft,
      clipCount: isVideo.value ? 1 : 0,
      publish: () => publish(chosen),
    })
    percent.value = undefined
    if (answer && answer.status !== 'ok') return toast.showError(t(failureKeys[answer.status]))
    if (answer)
      toast.showSuccess(t(isVideo.value ? 'social.postFromLibrary.clipPosted' : 'social.postFromLibrary.posted'))
    cancel()
  }

  return { file, missingFile, preview, isVideo, isOpen, caption, percent, choose, cancel, giveUp: begun.forget, post }
}
