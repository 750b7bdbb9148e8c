import { onScopeDispose, ref, shallowRef, watch } from 'vue'
import { getBridge } from '../../core/build.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { isClip, type LibraryItem } from '../captures/items.ts'
import { useCloudClipApi } from './cloud-clip-api.ts'

interface FilmstripSource {
  item: () => LibraryItem
  cloudClipId: () => string | null | undefined
}

/** The whole clip as one row of frames: from its file, else from the service. */
export function useFilmstrip({ item, cloudClipId }: FilmstripSource) {
  const session = useAuthenticationStore()
  const strip = shallowRef<string | null>(null)
  const isLoading = ref(false)
  let request = 0
  let shownId = ''

  async function read(id: string, isWanted: () => boolean): Promise<string | null | undefined> {
    const own = await getBridge()
      ?.media?.getTrimFilmstrip(id)
      .catch(() => null)
    const cloudId = cloudClipId()
    if (own || !cloudId || session.isGuest || !isWanted()) return own
    return useCloudClipApi().filmstripWhenReady(cloudId, isWanted)
  }

  async function load() {
    request += 1
    const me = request
    const { id } = item()
    // A clip that was edited keeps its old frames until the new ones are there.
    if (id !== shownId) strip.value = null
    shownId = id
    isLoading.value = isClip(item()) && strip.value === null
    if (!isClip(item())) return
    const found = await read(id, () => me === request)
    if (me !== request) return
    strip.value = found ?? null
    isLoading.value = false
  }

  /** Changes with the files that the frames come from. */
  function version() {
    const shown = item()
    const files = (isClip(shown) && shown.vod?.files.map(({ mediaUrl }) => mediaUrl)) || []
    return [shown.id, shown.mediaUrl, ...files].join(' ')
  }
  watch(version, load, { immediate: true })
  watch(cloudClipId, (now, before) => {
    if (now && !before) void load()
  })
  onScopeDispose(() => (request += 1))

  return { strip, isLoading }
}
