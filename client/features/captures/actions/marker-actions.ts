/*
 * Puts markers on clips by way of a file that can hold them. For another program's clip, a
 * question comes first: its answer makes a copy, puts that in the original's place in the list and
 * the viewer, and then marks it. A clip pulled from the cloud is marked directly. Failures are
 * told in a toast.
 */
import { ref } from 'vue'
import { useI18n } from 'vue-i18n'
import type { LibraryClip } from '../../../../shared/records/library.ts'
import { getBridge } from '../../../core/build.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import type { LocalCaptures } from '../library/local-captures.ts'
import type { Viewer } from '../viewer.ts'
import type { FileEdits } from './file-edits.ts'
import type { Questions } from './questions.ts'

/** What a copy of another program's clip is wanted for. */
type CopyIntent = 'captions' | 'style' | 'mark'

interface MarkerActionsOptions {
  local: LocalCaptures
  viewer: Viewer
  questions: Questions
  edits: FileEdits
}

/** Markers for clips that cannot take one as they are: those of other programs, and those in the cloud. */
export function useMarkerActions({ local, viewer, questions, edits }: MarkerActionsOptions) {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const isCopying = ref(false)

  // False means that the host did not store the marker. If nextUserMarker gives none, nothing is
  // sent and the result is still true, so callers show no error.
  async function addMarker(clip: LibraryClip, atSec: number): Promise<boolean> {
    const { nextUserMarker, userMarkersOf } = await import('../../editor/index.ts')
    const markers = userMarkersOf(clip.markers)
    const marker = nextUserMarker(markers, atSec, (n) => t('pages.captures.markers.defaultLabel', { n }))
    if (!marker) return true
    // The host is given the whole list, so the earlier markers have to be sent along.
    const answer = await getBridge()
      ?.media.setUserMarkers(clip.id, [...markers, marker])
      .catch(() => undefined)
    if (answer?.ok) await local.refreshClips()
    return answer?.ok === true
  }

  /** The copy in Kestova's own folder takes the original's place in the list. */
  async function copyIntoLibrary(clip: LibraryClip): Promise<LibraryClip | undefined> {
    const answer = await getBridge()
      ?.media.adoptClipForCaptions(clip.id)
      .catch(() => undefined)
    if (!answer?.ok) {
      toast.showError(t('pages.captures.adopt.failed'))
      return undefined
    }
    // A failed refresh is passed over, as the lookup below decides what the player is told.
    await local.refreshClips().catch(() => {})
    // If the answer names the clip itself, neither the viewer nor the list is changed.
    const copy = local.clips.value.find(({ id }) => id === answer.clipId)
    if (!copy) toast.showInfo(t('pages.captures.adopt.notListed'))
    else if (copy.id !== clip.id) {
      // Before the original goes: the viewer closes when its clip is no longer listed.
      if (viewer.isOpen(clip) && !viewer.openById(copy.id)) viewer.close()
      local.hideClip(clip.id)
    }
    return copy
  }

  function askForCopy(clip: LibraryClip, intent: CopyIntent, use: (copy: LibraryClip) => unknown) {
    if (edits.isBusy(clip.id)) return
    // Given as a function, so that the label and the busy state can be read anew while the copy is
    // made.
    const close = questions.ask(() => ({
      title: t(`pages.captures.adopt.title.${intent}`),
      texts: [t('pages.captures.adopt.body', { source: clip.sourceName })],
      cancel: t('pages.captures.trim.cancel'),
      itemId: clip.id,
      isHeld: isCopying.value,
      choices: [
        {
          label: t(`pages.captures.adopt.${isCopying.value ? 'copying' : 'confirm'}`),
          busy: isCopying.value,
          async run() {
            isCopying.value = true
            const copy = await copyIntoLibrary(clip)
            isCopying.value = false
            // Closes after a failure, too: copyIntoLibrary has already shown its toast by then.
            close()
            if (copy) await use(copy)
          },
        },
      ],
    }))
  }

  return {
    markCopy(clip: LibraryClip, atSec: number) {
      askForCopy(clip, 'mark', async (copy) => {
        if (!(await addMarker(copy, atSec))) toast.showError(t('pages.captures.adopt.markFailed'))
      })
    },
    async markPulled(clip: LibraryClip, atSec: number) {
      if (!(await addMarker(clip, atSec))) toast.showError(t('pages.captures.pull.markFailed'))
    },
  }
}
