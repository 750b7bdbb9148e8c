import { computed, ref, shallowRef, watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { SHEET_WIDTH, useIsMobile } from '../../../core/screen/breakpoints.ts'
import { cloudClipKindTab, useCloudClipApi, type CloudClip } from '../../../domain/cloud/index.ts'
import { isReady, type CloudLibrary } from './use-cloud-library.ts'

/** So many clips before the last one that is there, the next page is fetched. */
const CLIPS_AHEAD = 5

/** The clip in the viewer, and what can be stepped to from it. */
export function useOpenedClip(library: CloudLibrary) {
  const route = useRoute()
  const router = useRouter()
  const api = useCloudClipApi()
  const isNarrow = useIsMobile(SHEET_WIDTH)

  const opened = shallowRef<CloudClip>()
  /** Stays while a clip is open: a phone that is turned keeps its viewer. */
  const isPhoneViewer = ref(false)

  const clip = computed(() => {
    const id = opened.value?.cloudClipId
    return id === undefined ? undefined : (library.list.items.find((each) => each.cloudClipId === id) ?? opened.value)
  })
  /** With the open clip in front when the filters hide it. */
  const clips = computed<readonly CloudClip[]>(() => {
    const ready = library.shown.value.filter(isReady)
    const current = clip.value
    const isListed = ready.some(({ cloudClipId }) => cloudClipId === current?.cloudClipId)
    return !current || isListed ? ready : [current, ...ready]
  })
  watch(clip, (current) => {
    if (current && clips.value.indexOf(current) >= clips.value.length - CLIPS_AHEAD) void library.list.loadMore()
  })

  function open(next: CloudClip) {
    if (!isReady(next)) return
    if (!opened.value) isPhoneViewer.value = isNarrow.value
    opened.value = next
  }

  /** `?clip=…` leads to a clip, on whichever tab it is. */
  async function follow(id: string) {
    const listed = library.list.items.find(({ cloudClipId }) => cloudClipId === id)
    const found = listed ?? (await api.get(id))
    if (route.query['clip'] !== id) return
    const { clip: _done, ...query } = route.query
    await router.replace({ query, hash: route.hash })
    if (!found) return
    if (!listed) library.search.value = ''
    library.showKind(cloudClipKindTab(found))
    open(found)
  }
  watch(
    () => route.query['clip'],
    (id) => typeof id === 'string' && id && void follow(id),
    { immediate: true },
  )

  return {
    clip,
    clips,
    isPhoneViewer,
    open,
    close() {
      opened.value = undefined
    },
    /** The service has news of a clip. */
    update(record: CloudClip) {
      library.replace(record)
      if (opened.value?.cloudClipId === record.cloudClipId) opened.value = record
    },
  }
}
export type OpenedClip = ReturnType<typeof useOpenedClip>
