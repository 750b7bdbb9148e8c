import { computed, ref, shallowRef, watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { SHEET_WIDTH, useIsMobile } from '../../../core/screen/breakpoints.ts'
import { cloudClipKindTab, useCloudClipApi, type CloudClip } from '../../../domain/cloud/index.ts'
import { isReady, type CloudLibrary } from './use-cloud-library.ts'

/** The next page is loaded when this many clips are left. */
const CLIPS_AHEAD = 5

/** The clip in the viewer, and the clips before and after it. */
export function useOpenedClip(library: CloudLibrary) {
  const route = useRoute()
  const router = useRouter()
  const api = useCloudClipApi()
  const isNarrow = useIsMobile(SHEET_WIDTH)

  const opened = shallowRef<CloudClip>()
  /** Decided when a clip is opened, so that rotating a phone doesn't change the viewer. */
  const isPhoneViewer = ref(false)

  const clip = computed(() => {
    const id = opened.value?.cloudClipId
    return id === undefined ? undefined : (library.list.items.find((each) => each.cloudClipId === id) ?? opened.value)
  })
  /** If the filters hide the open clip, it comes first. */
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

  /** Opens the clip that `?clip=…` names, whatever its tab. */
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

  /** Call it when the service has sent a new state of a clip. */
  function update(record: CloudClip) {
    library.replace(record)
    if (opened.value?.cloudClipId === record.cloudClipId) opened.value = record
  }

  /** Reads a clip again that can't be played: its address may have expired. */
  async function renew({ cloudClipId: id }: CloudClip) {
    const record = await api.get(id)
    if (record) update(record)
  }

  return {
    clip,
    clips,
    isPhoneViewer,
    open,
    close() {
      opened.value = undefined
    },
    update,
    renew,
  }
}
export type OpenedClip = ReturnType<typeof useOpenedClip>
