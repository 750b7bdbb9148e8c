import { useObjectUrl } from '@vueuse/core'
import { computed, ref, shallowRef } from 'vue'
import { useI18n } from 'vue-i18n'
import { productEvents } from '../../../core/analytics/product-events.ts'
import { watchPlayer } from '../../../core/service/http.ts'
import { pictureAsJpeg } from '../../../core/service/picture-as-jpeg.ts'
import { withoutTraces } from '../../../core/service/without-traces.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import { contentHash } from '../../../domain/library/upload/upload-files.ts'
import { type DevicePostFailure, MAX_DIRECT_POST_BYTES } from '../../../domain/cloud/index.ts'
import { postOnce } from '../../../domain/posts/post-once.ts'
import type { Post } from '../../../domain/posts/post.ts'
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

/** Posts a file from this device directly, without the cloud library. */
export function useDevicePost(onPosted: (post: Post) => void) {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const { createPostFromDevice } = usePostsApi()

  const file = shallowRef<File>()
  const preview = useObjectUrl(file)
  const caption = ref('')
  /** Undefined while nothing is being sent. */
  const percent = ref<number>()
  const isVideo = computed(() => VIDEO_TYPES.has(file.value?.type ?? ''))

  async function choose(chosen: File) {
    const isFilm = VIDEO_TYPES.has(chosen.type)
    if (isFilm && chosen.size > MAX_DIRECT_POST_BYTES) return toast.showError(t(failureKeys['too-large']))
    const isTaken = isFilm || PICTURE_TYPES.has(chosen.type)
    const taken = isTaken ? chosen : isOtherPicture(chosen) ? await pictureAsJpeg(chosen) : undefined
    if (!taken) return toast.showError(t(failureKeys.unsupported))
    file.value = taken
    caption.value = ''
  }

  function cancel() {
    if (percent.value === undefined) file.value = undefined
  }

  const onProgress = (share: number) => (percent.value = Math.round(share * 100))

  async function send(chosen: File) {
    const { name, size, lastModified } = chosen
    // Recognises the file by its content, because phones give it another name and time whenever it is chosen.
    const thing = { id: `file ${(await contentHash(chosen)) ?? [name, size, lastModified]}` }
    const words = caption.value.trim()
    return postOnce(thing, { caption: words }, async (requestKey) => {
      const sent = await withoutTraces(chosen).catch((error: unknown) => console.warn('Error reading a file:', error))
      if (!sent) return { status: 'unsupported' as const }
      const answer = await createPostFromDevice(sent, words, onProgress, requestKey)
      return answer.status === 'ok' ? { ...answer, post: answer.data } : answer
    })
  }

  async function post() {
    if (!file.value || percent.value !== undefined) return
    percent.value = 0
    const isSamePlayer = watchPlayer()
    const answer = (await send(file.value)) ?? { status: 'error' }
    percent.value = undefined
    if (!isSamePlayer()) return
    if (answer.status !== 'ok') return toast.showError(t(failureKeys[answer.status]))
    productEvents.postPublished('device', isVideo.value ? 1 : 0)
    toast.showSuccess(t(isVideo.value ? 'social.postFromLibrary.clipPosted' : 'social.postFromLibrary.posted'))
    onPosted(answer.data)
    cancel()
  }

  return { file, preview, isVideo, caption, percent, choose, cancel, post }
}
