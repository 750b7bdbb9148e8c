import { computed, reactive, ref, watch } from 'vue'
import { useI18n } from 'vue-i18n'
import { useRouter } from 'vue-router'
import type { CaptionBurn } from '../../../shared/bridge/captions.ts'
import { getBridge } from '../../core/build.ts'
import { useKestovaToast } from '../../core/toast/use-kestova-toast.ts'
import { isOwnCapture } from '../../domain/captures/items.ts'
import { useTrim } from '../editor/index.ts'
import type { CaptionStudio } from './use-caption-studio.ts'
import type { StudioClip } from './use-studio-clip.ts'

/** The page's video player. A file can only be replaced while nothing plays it. */
interface StudioVideo {
  /** Closes the file. `cutSec` is removed from its beginning, so the video continues that much earlier. */
  releaseVideo(cutSec?: number): void
  reloadVideo(): void
}

interface StudioFileOptions {
  clipId: () => string
  clip: StudioClip
  studio: CaptionStudio
  video: () => StudioVideo | null | undefined
  /** Set while the clip's file is being trimmed. */
  isTrimming: { value: boolean }
}

export type StudioFile = ReturnType<typeof useStudioFile>

/** Changes to the clip's file: trimming it, and drawing the captions into its picture. */
export function useStudioFile({ clipId, clip, studio, video, isTrimming }: StudioFileOptions) {
  const { t } = useI18n()
  const router = useRouter()
  const toast = useKestovaToast()
  const trim = useTrim()
  const isAskingToTrim = ref(false)
  /** Other programs' clips are never changed, so trimming makes a new clip. */
  const makesCopy = computed(() => clip.record !== undefined && !isOwnCapture(clip.record))
  const canTrim = computed(
    () => clip.record !== undefined && studio.phase !== 'transcribing' && !isTrimming.value && !studio.burning,
  )
  watch(clipId, () => {
    trim.reset(0)
    isAskingToTrim.value = false
  })

  // The clip may also be trimmed elsewhere, for example in the viewer.
  watch(
    () => clip.record?.mediaUrl,
    (address, before) => {
      if (address && before) void Promise.all([studio.refresh(), clip.loadTimeline()])
    },
  )

  async function showNewFile() {
    await clip.lookUp()
    video()?.reloadVideo()
    await studio.refresh()
  }

  async function runTrim() {
    isAskingToTrim.value = false
    const media = getBridge()?.media
    const id = clipId()
    if (!media || !canTrim.value) return
    const { startSec, endSec } = trim
    const isInPlace = !makesCopy.value
    isTrimming.value = true
    try {
      await studio.editsStored() // their times are counted from the old beginning
      if (isInPlace) video()?.releaseVideo(startSec)
      const result = await media.trimClip(id, startSec, endSec).catch(() => undefined)
      const isShown = clip.isShown(id)
      if (!result?.ok) {
        toast.showError(t('pages.captures.trim.error'))
        if (isInPlace && isShown) video()?.reloadVideo()
        return
      }
      toast.showSuccess(t(`pages.captures.trim.success${'savedCopy' in result ? 'Copy' : ''}`))
      if (!isShown) return
      trim.reset(isInPlace ? endSec - startSec : undefined)
      if (result.clipId && result.clipId !== id)
        await router.replace({ name: 'caption-studio', params: { clipId: result.clipId } })
      else if (isInPlace) await showNewFile()
    } finally {
      isTrimming.value = false
    }
  }

  async function finish(id: string, result: CaptionBurn | undefined) {
    if (!result?.ok) {
      toast.showError(t('pages.captionStudio.stt.burnFailed'))
      return undefined
    }
    toast.showSuccess(t(`pages.captionStudio.stt.${result.replaced ? 'burnReplaced' : 'burnDone'}`))
    if (result.replaced && clip.isShown(id)) await showNewFile()
    return result
  }

  async function burn(replace: boolean): Promise<Extract<CaptionBurn, { ok: true }> | undefined> {
    const id = clipId()
    if (replace) video()?.releaseVideo()
    const result = await finish(id, await studio.burn(replace))
    if (replace && !result && clip.isShown(id)) video()?.reloadVideo()
    return result
  }

  watch(
    () => studio.status?.burning,
    async () => {
      const id = clipId()
      const found = await studio.findBurn()
      if (found) await finish(id, found)
    },
  )

  return reactive({ trim, makesCopy, canTrim, isAskingToTrim, runTrim, burn })
}
