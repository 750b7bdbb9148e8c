import { ref, watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import type { LibraryItem } from '../../domain/captures/items.ts'
import { usePostClipResume } from '../../domain/posts/compose/post-clip.ts'
import type { CloudCopies } from './cloud/cloud-copies.ts'
import type { LocalCaptures } from './disk/local-captures.ts'
import type { Viewer } from './editing/viewer.ts'
import { tabOfClip, type LibraryView } from './list/use-library-view.ts'

interface DeepLinksOptions {
  view: LibraryView
  viewer: Viewer
  local: LocalCaptures
  cloud: CloudCopies
  post: (item: LibraryItem) => unknown
}

/** Follows the page's address, which can name a tab, clear the filters, open a clip or start a post. */
export function useDeepLinks({ view, viewer, local, cloud, post }: DeepLinksOptions) {
  const route = useRoute()
  const router = useRouter()
  /** A clip that isn't listed yet, because it is still being made or not loaded from the cloud. */
  const awaitedId = ref<string>()
  const isReady = ref(false)

  async function drop(name: string) {
    const { [name]: _done, ...query } = route.query
    await router.replace({ query, hash: route.hash })
  }

  const linkedTo = (cloudClipId: string) => local.clips.value.find((clip) => cloud.linkOf(clip) === cloudClipId)

  /** Switches to the item's tab if it isn't listed, and opens it. */
  function openNow(id: string): boolean {
    const clip = local.clips.value.find((each) => each.id === id) ?? linkedTo(id)
    const tab = clip ? tabOfClip(clip) : cloud.tabOfRecord(id)
    const wanted = clip?.id ?? id
    const isListed = () => view.shown.value.some((item) => item.id === wanted)
    if (tab && !isListed()) view.switchTab(tab)
    return viewer.openById(wanted)
  }

  function openClip(id: string) {
    if (openNow(id)) return
    awaitedId.value = id
    if (!view.shown.value.some((item) => item.id === id)) void cloud.load()
  }

  watch(view.selectable, () => {
    if (awaitedId.value && viewer.openById(awaitedId.value)) awaitedId.value = undefined
  })
  // If the cloud doesn't know the clip either, it doesn't exist, unless it is still being made here.
  watch(cloud.loads, () => {
    const id = awaitedId.value
    if (!id || view.shown.value.some((item) => item.id === id)) return
    awaitedId.value = undefined
    openNow(id)
  })

  watch(
    [() => route.query['tab'], () => route.query['filters']],
    async ([tab, filters]) => {
      if (view.isAllowed(tab) && !view.isShown(tab)) view.switchTab(tab)
      if (filters !== 'none') return
      view.resetFilters()
      await drop('filters')
    },
    { immediate: true },
  )
  watch([() => route.query['clip'], isReady], async ([id, ready]) => {
    if (!ready || typeof id !== 'string' || !id) return
    openClip(id)
    await drop('clip')
  })

  watch([() => route.query['upload'], isReady], async ([id, ready]) => {
    if (!ready || typeof id !== 'string' || !id) return
    const clip = local.clips.value.find((each) => each.id === id)
    if (clip) post(clip)
    await drop('upload')
  })

  /** A clip that a guest wanted to post before signing in. */
  const resumedId = ref<string>()
  usePostClipResume(
    () => route.path,
    (id) => (resumedId.value = id),
  )
  watch([resumedId, isReady], ([id, ready]) => {
    if (!id || !ready) return
    resumedId.value = undefined
    const item = [...local.clips.value, ...local.screenshots.value].find((each) => each.id === id)
    if (item) post(item)
  })

  return {
    /** Call it when the library has been loaded, so that clips can be found. */
    start() {
      isReady.value = true
    },
  }
}
