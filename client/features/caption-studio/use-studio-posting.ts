/*
 * Takes a clip from the caption studio to the dialog for posting. Starting needs an account, then
 * lets the page ask about unsaved changes, and then either opens a question or posts at once.
 * Confirming the question may burn the captions first, and which id is posted then depends on
 * where the burn wrote its output. A guest who signs in later comes back through the same start.
 */
import { reactive, ref, watch } from 'vue'
import { useI18n } from 'vue-i18n'
import { useRoute, useRouter } from 'vue-router'
import type { CaptionBurn } from '../../../shared/bridge/captions.ts'
import { getBridge } from '../../core/build.ts'
import { useGuestGate } from '../../core/session/guest-gate.ts'
import { useKestovaToast } from '../../core/toast/use-kestova-toast.ts'
import { postClipAction, usePostClipResume } from '../../domain/posts/compose/post-clip.ts'
import { navigateWithTransition } from '../editor/index.ts'
import type { CaptionStudio } from './use-caption-studio.ts'
import type { StudioClip } from './use-studio-clip.ts'

interface StudioPostingOptions {
  clipId: () => string
  clip: StudioClip
  studio: CaptionStudio
  burn: (replace: boolean) => Promise<Extract<CaptionBurn, { ok: true }> | undefined>
  /** Asks about unsaved changes before the page is left. */
  leave: (go: () => unknown) => unknown
}

export type StudioPosting = ReturnType<typeof useStudioPosting>

/** Opens the dialog for posting the clip, if wanted with the captions in its picture. */
export function useStudioPosting({ clipId, clip, studio, burn, leave }: StudioPostingOptions) {
  const { t } = useI18n()
  const route = useRoute()
  const router = useRouter()
  const toast = useKestovaToast()
  const { requireAccount } = useGuestGate()
  const isAsking = ref(false)
  const burnsFirst = ref(true)
  const replaces = ref(false)

  const post = (id: string) => navigateWithTransition(router, { name: 'content', query: { tab: 'clips', upload: id } })

  function start() {
    if (!requireAccount('post', postClipAction(clipId()))) return
    // Without cues there is nothing to burn, so the question is skipped.
    leave(() => (studio.cues.length > 0 ? (isAsking.value = true) : post(clipId())))
  }

  async function confirm() {
    isAsking.value = false
    // Kept for the whole run, as clipId() may name another clip once the burn has ended.
    const id = clipId()
    if (!burnsFirst.value) return post(id)
    const burned = await burn(replaces.value)
    if (!burned || !clip.isShown(id)) return undefined
    // A replaced clip is posted under its old id. A separate output is a clip of its own, found by
    // its path.
    if (replaces.value) return post(id)
    const clips = await getBridge()
      ?.media.getClips()
      .catch(() => undefined)
    const captioned = clips?.find(({ filePath }) => filePath === burned.output)
    if (captioned) return post(captioned.id)
    toast.showError(t('pages.captionStudio.stt.burnFailed'))
    return undefined
  }

  // A guest who wanted to post the clip has signed in since. Continues once the clip has loaded.
  const resumedId = ref<string>()
  usePostClipResume(
    () => route.path,
    (id) => (resumedId.value = id),
  )
  // The id and the loaded clip may come in either order. The id is cleared before start(), so one
  // sign-in leads to one start.
  watch([resumedId, () => clip.isLookedUp && studio.phase !== 'loading'], ([id, isReady]) => {
    if (!id || !isReady) return
    resumedId.value = undefined
    if (id === clipId()) start()
  })

  return reactive({ isAsking, burnsFirst, replaces, start, confirm })
}
