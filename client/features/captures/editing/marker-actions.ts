/*
 * Adds a marker at a given second, either to a copy that the player first agrees to or directly to
 * a clip that is passed in, and shows a toast if that fails.
 */
import { useI18n } from 'vue-i18n'
import type { LibraryClip } from '../../../../shared/records/library.ts'
import { getBridge } from '../../../core/build.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import type { LocalCaptures } from '../disk/local-captures.ts'
import type { OwnCopies } from './own-copies.ts'

/** Adds markers to clips that can't have any: those of other programs and those in the cloud get a copy first. */
export function useMarkerActions({ local, copies }: { local: LocalCaptures; copies: OwnCopies }) {
  const { t } = useI18n()
  const toast = useKestovaToast()

  async function addMarker(clip: LibraryClip, atSec: number): Promise<boolean> {
    const { nextUserMarker, userMarkersOf } = await import('../../editor/index.ts')
    const markers = userMarkersOf(clip.markers)
    const marker = nextUserMarker(markers, atSec, (n) => t('pages.captures.markers.defaultLabel', { n }))
    // No new marker to add counts as success, so the callers show no error.
    if (!marker) return true
    // Sends the whole list, with the new marker at its end, rather than just the addition.
    const answer = await getBridge()
      ?.media.setUserMarkers(clip.id, [...markers, marker])
      .catch(() => undefined)
    if (answer?.ok) await local.refreshClips()
    return answer?.ok === true
  }

  return {
    markCopy(original: LibraryClip, atSec: number) {
      copies.ask(original, 'mark', async ({ clip }) => {
        // The copy was made, but the refreshed list lacks it. Its present markers are then
        // unknown, so none is added and the player is only informed.
        if (!clip) toast.showInfo(t('pages.captures.adopt.notListed'))
        else if (!(await addMarker(clip, atSec))) toast.showError(t('pages.captures.adopt.markFailed'))
      })
    },
    async markPulled(clip: LibraryClip, atSec: number) {
      if (!(await addMarker(clip, atSec))) toast.showError(t('pages.captures.pull.markFailed'))
    },
  }
}
