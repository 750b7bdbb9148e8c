import { onScopeDispose, reactive, ref, shallowRef, watch } from 'vue'
import { useI18n } from 'vue-i18n'
import type { LibraryClip } from '../../../shared/records/library.ts'
import { getBridge } from '../../core/build.ts'
import { useKestovaToast } from '../../core/toast/use-kestova-toast.ts'

export type StudioClip = ReturnType<typeof useStudioClip>

/** The clip that is being captioned, with the data of its timeline. Late answers for another clip are ignored. */
export function useStudioClip(clipId: () => string) {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const bridge = getBridge()
  const record = shallowRef<LibraryClip>()
  /** The clip's video as it was before captions were drawn into it. */
  const cleanUrl = shallowRef<string | null>()
  const isLookedUp = ref(false)
  const waveform = shallowRef<readonly number[]>([])
  const filmstrip = shallowRef<string | null>()
  let lookups = 0

  async function lookUp() {
    lookups += 1
    const lookup = lookups
    const clips = await bridge?.media.getClips().catch(() => undefined)
    const found = clips?.find(({ id }) => id === clipId())
    const url = found && (await bridge?.captions.getPreviewUrl(found.id).catch(() => null))
    if (lookup !== lookups) return
    record.value = found
    cleanUrl.value = url
    isLookedUp.value = true
  }

  async function loadTimeline() {
    const id = clipId()
    const frames = bridge?.media.getTrimFilmstrip(id).catch(() => null)
    const sound = await bridge?.captions.getWaveform(id).catch(() => [])
    // The volume is shown at once, because the frames of a long clip take longer.
    if (id === clipId()) waveform.value = sound ?? []
    const strip = await frames
    if (id === clipId()) filmstrip.value = strip
  }

  async function rename(title: string) {
    const renamed = await bridge?.media.setClipTitle(clipId(), title).catch(() => undefined)
    if (!renamed) return toast.showError(t('pages.captures.rename.notStored'))
    if (renamed.id === clipId()) record.value = renamed
    toast.showSuccess(t('pages.captures.rename.success'))
  }

  watch(
    clipId,
    () => {
      record.value = cleanUrl.value = filmstrip.value = undefined
      waveform.value = []
      isLookedUp.value = false
      void lookUp()
      void loadTimeline()
    },
    { immediate: true },
  )
  const stop = bridge?.media.onLibraryChanged(() => void lookUp())
  let hasLeft = false
  onScopeDispose(() => {
    hasLeft = true
    stop?.()
  })

  /** Whether this clip is still shown. After long work, the player may have opened another one, or left the page. */
  const isShown = (id: string) => !hasLeft && id === clipId()

  return reactive({ record, cleanUrl, isLookedUp, waveform, filmstrip, lookUp, loadTimeline, rename, isShown })
}
