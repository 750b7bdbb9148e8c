/*
 * Keeps the list of uploaded images in step with the service and turns failures into results that
 * the caller can show. `load` fills the list, `upload` checks a file before sending it, and both
 * `upload` and `remove` change the list only after the service has answered. The list is replaced
 * rather than mutated, because a `shallowRef` doesn't notice changes inside the array.
 */
import { reactive, ref, shallowRef } from 'vue'
import { failureText, httpStatusOf } from '../../../core/service/http.ts'
import {
  deleteStyleAsset,
  listStyleAssets,
  type StyleAsset,
  uploadStyleAsset,
} from '../../../domain/style-packs/style-assets.ts'

export const IMAGE_TYPES = ['image/png', 'image/jpeg', 'image/gif'] as const
export const MAX_IMAGES = 50
export const MAX_IMAGE_SIZE_TEXT = '1 MB'
const MAX_IMAGE_BYTES = 2 ** 20

export type ImageProblem = 'unsupported' | 'too-large' | 'limit' | 'failed'
export type LibraryStatus = 'idle' | 'loading' | 'ready' | 'failed'

/** The pictures that the player has uploaded for templates. */
export function useStyleImages() {
  const assets = shallowRef<readonly StyleAsset[]>([])
  const status = ref<LibraryStatus>('idle')
  const uploading = ref(false)

  async function load() {
    // A failed load leaves the status at 'failed', so calling again makes a new attempt.
    if (status.value === 'loading' || status.value === 'ready') return
    status.value = 'loading'
    try {
      const known = await listStyleAssets()
      const ids = new Set(known.map(({ id }) => id))
      // Images uploaded while the list was loading may be absent from the answer, so they are kept
      // in front. An id in both lists appears once, as the service describes it.
      assets.value = [...assets.value.filter(({ id }) => !ids.has(id)), ...known]
      status.value = 'ready'
    } catch (error) {
      console.warn('[stylepacks] could not load style images', failureText(error))
      status.value = 'failed'
    }
  }

  function problemOf({ type, size }: File): ImageProblem | undefined {
    if (!IMAGE_TYPES.some((each) => each === type)) return 'unsupported'
    // A file of exactly 1,048,576 bytes still passes.
    if (size > MAX_IMAGE_BYTES) return 'too-large'
    return assets.value.length >= MAX_IMAGES ? 'limit' : undefined
  }

  async function upload(file: File): Promise<{ ok: true; asset: StyleAsset } | { ok: false; problem: ImageProblem }> {
    const problem = problemOf(file)
    if (problem) return { ok: false, problem }
    uploading.value = true
    try {
      const asset = await uploadStyleAsset(file)
      assets.value = [asset, ...assets.value]
      return { ok: true, asset }
    } catch (error) {
      console.warn('[stylepacks] could not upload a style image', failureText(error))
      return { ok: false, problem: 'failed' }
    } finally {
      uploading.value = false
    }
  }

  async function remove(id: string): Promise<'ok' | 'in-use' | 'failed'> {
    try {
      await deleteStyleAsset(id)
    } catch (error) {
      const answer = httpStatusOf(error)
      // A 404 means that the image is already gone, so it leaves the list as after a successful
      // deletion.
      if (answer !== 404) {
        console.warn('[stylepacks] could not delete a style image', failureText(error))
        return answer === 409 ? 'in-use' : 'failed'
      }
    }
    assets.value = assets.value.filter((asset) => asset.id !== id)
    return 'ok'
  }

  return reactive({ assets, status, uploading, load, upload, remove })
}
export type StyleImages = ReturnType<typeof useStyleImages>
