/*
 * Starts applying a chosen template to a clip, to a selection of clips, or to sections cut from a
 * recording. Work begins only after the account gate has let the player through. A single clip
 * goes to the dialog of the apply jobs, and several go to a batch. Sections are first cut into
 * clips by the file edits and then started one after another. The two choosers share their state
 * with the page through refs: setting one holds what is being chosen for, and both are emptied as
 * soon as the choice is taken up.
 */
import { shallowRef } from 'vue'
import { useI18n } from 'vue-i18n'
import type { LibraryClip } from '../../../../shared/records/library.ts'
import { useGuestGate } from '../../../core/session/guest-gate.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import { isOwnCapture, itemTitle } from '../../../domain/captures/items.ts'
import { isRealGameName } from '../../../domain/games/game-names.ts'
import { useStyleBatches } from '../../../domain/style-packs/apply/apply-batch.ts'
import { useStyleApplyJobs } from '../../../domain/style-packs/apply/apply-jobs.ts'
import type { SectionsRequest } from '../../editor/index.ts'
import type { ChosenStyle, StyledSection } from '../../style-apply/index.ts'
import type { FileEdits } from './file-edits.ts'
import type { OwnCopies } from './own-copies.ts'

/** Applies templates to one clip, to several, or to parts of a stream recording. */
export function useStyling({ edits, copies }: { edits: FileEdits; copies: OwnCopies }) {
  const { t } = useI18n()
  const nameOf = (clip: LibraryClip) =>
    itemTitle(clip) ?? (isRealGameName(clip.game) ? clip.game : t('pages.captures.untitled'))
  const toast = useKestovaToast()
  const gate = useGuestGate()
  const jobs = useStyleApplyJobs()
  const batches = useStyleBatches()
  /** The clips for which the player is choosing a template. */
  const chosenClips = shallowRef<readonly LibraryClip[]>()
  const cut = shallowRef<SectionsRequest>()

  function styleClip(clip: LibraryClip) {
    if (!gate.requireAccount('style_packs') || edits.isBusy(clip.id)) return
    if (isOwnCapture(clip)) return jobs.open(clip.id, nameOf(clip))
    // A clip that isn't the player's own needs a copy first. The callback runs this function again
    // with the copy, so the gate and the busy check apply to it too.
    copies.ask(clip, 'style', (copy) => {
      if (copy.clip) styleClip(copy.clip)
      else toast.showInfo(t('pages.captures.adopt.notListed'))
    })
  }

  function sectionName(recording: LibraryClip, { label, index }: StyledSection['section']) {
    const name = nameOf(recording)
    if (label) return t('pages.captures.vod.cuts.momentOf', { name, moment: label })
    // The index counts from 0 and the text from 1, so an unlabelled section with index 0 is shown
    // as number 1.
    return t('pages.captures.vod.cuts.sectionOf', { name, n: index + 1 })
  }

  return {
    /** The dialog for a clip's template, or for its progress, is open. */
    isOpen: () => jobs.openClipId.value !== null,
    isStyling: (id: string) => jobs.openClipId.value === id || batches.isStyling(id),
    styleClip,

    chosenClips,
    chooseFor(clips: readonly LibraryClip[]) {
      if (gate.requireAccount('style_packs')) chosenClips.value = clips
    },
    /** Returns whether the work has started. */
    styleMany({ clipIds, ...style }: ChosenStyle & { clipIds: readonly string[] }): boolean {
      // Ids that aren't among the chosen clips are dropped, so the message and the batch cover the
      // same clips.
      const clips = (chosenClips.value ?? []).filter(({ id }) => clipIds.includes(id))
      chosenClips.value = undefined
      if (!gate.requireAccount('style_packs')) return false
      toast.showSuccess(t('pages.captures.bulk.styleStarted', { count: clips.length }, clips.length))
      // Not awaited: the caller learns that the batch was started, not how it ended.
      void batches.startBatch(
        clips.map((clip) => ({ clipId: clip.id, clipName: nameOf(clip) })),
        style,
      )
      return true
    },

    cut,
    chooseForSections(request: SectionsRequest) {
      if (edits.isLocked.value || request.sections.length === 0) return
      if (gate.requireAccount('style_packs')) cut.value = request
    },
    async styleSections(sections: readonly StyledSection[]) {
      // Read before the next line empties the ref, because the recording is still needed for
      // cutting and naming.
      const recording = cut.value?.item
      cut.value = undefined
      if (!recording || !gate.requireAccount('style_packs')) return
      const clipIds = await edits.cutSections(
        recording,
        sections.map(({ section }) => section),
      )
      if (!clipIds) return
      let made = 0
      for (const [place, { section, style }] of sections.entries()) {
        const clipId = clipIds[place]
        // The ids are matched to the sections by position. A gap means that this section has no
        // clip to style, and the others still go on.
        if (!clipId) continue
        const { state } = await jobs.startApply(sectionName(recording, section), { ...style, clipId })
        // Being signed out ends the loop without the warning below.
        if (state === 'signed-out') return
        if (state === 'started') made++
      }
      // Sections without a clip count as missing too: with three sections and one gap, at most 2
      // of 3 are made, and the warning appears.
      const total = sections.length
      if (made < total) toast.showWarning(t('pages.captures.vod.cuts.styleSome', { made, total }))
    },
  }
}
export type Styling = ReturnType<typeof useStyling>
