/*
 * Joins the session of the open recording with its sections, export selection and moment edits
 * into one reactive object for the viewer. The record and the service's moments are merged into
 * one list, which the selection, the names and the cuts all read. Changes go back through the
 * session's `edit` or the delayed saving of sections, and the computed values follow the record.
 * Options are getters, so a change of clip or Twitch status is seen without creating the editor
 * again.
 */
import { computed, reactive } from 'vue'
import { useI18n } from 'vue-i18n'
import type { LibraryClip } from '../../../../shared/records/library.ts'
import type { FrameRegion } from '../../../../shared/records/vod.ts'
import { regionAt, vodGameSpans } from '../../../../shared/vod-timeline.ts'
import { getBridge } from '../../../core/build.ts'
import type { TwitchStatus } from '../../../domain/integrations/integrations-api.ts'
import type { EditorPlayer } from '../player/use-editor-player.ts'
import { setRegionAt } from './camera-regions.ts'
import { addSectionAround, fitsCutPlan, type CutSection, type IndexedSection } from './cut-sections.ts'
import { clipWindowAround, mergeMoments, momentLabel, momentsInRange, type StreamMoment } from './stream-moments.ts'
import { useExportSelection } from './use-export-selection.ts'
import { useMomentEdits } from './use-moment-edits.ts'
import { useStreamCuts } from './use-stream-cuts.ts'
import { useStreamSession } from './use-stream-session.ts'

interface StreamEditorOptions {
  clip: () => LibraryClip | undefined
  player: EditorPlayer
  twitch: () => TwitchStatus | undefined
}

export type StreamEditor = ReturnType<typeof useStreamEditor>

/** Everything that the viewer shows and changes for a stream recording. */
export function useStreamEditor({ clip, player, twitch }: StreamEditorOptions) {
  const { t } = useI18n()
  const session = useStreamSession({
    vod: () => clip()?.vod,
    readsTwitchMarkers: () => Boolean(twitch()?.linked && twitch()?.markersScopeGranted),
  })
  const { record, serverMoments, syncStatus, edit } = session
  // While the player has no duration yet (0 or NaN), the clip's own is used, and 0 if that is
  // missing too.
  const durationSec = computed(() => player.duration || clip()?.durationSec || 0)
  const moments = computed(() => (record.value ? mergeMoments(record.value, serverMoments.value) : []))
  const games = computed(() =>
    record.value ? vodGameSpans(record.value).map(({ name, offsetMs }) => ({ name, startSec: offsetMs / 1000 })) : [],
  )
  const cuts = useStreamCuts(session, () => durationSec.value)
  // The watcher in here reads the sections during setup, so `cuts` has to exist before this call.
  const selection = useExportSelection({
    record: () => record.value,
    moments: () => moments.value,
    sections: () => cuts.sections.value,
  })
  const nameOf = (moment: StreamMoment) => momentLabel(moment, t)

  return reactive({
    record,
    syncStatus,
    durationSec,
    moments,
    hasTwitchMarkers: computed(
      () => (record.value?.markerCount ?? 0) > 0 || moments.value.some(({ source }) => source === 'twitch-marker'),
    ),
    games,
    game: computed(() => games.value.findLast(({ startSec }) => startSec <= player.time)?.name),
    sections: cuts.sections,
    setSections: cuts.apply,
    selection: reactive(selection),
    edits: reactive(useMomentEdits(session)),

    /** Adds a section around each moment that isn't in one, until the recording can't store more. */
    cutAround(wanted: readonly StreamMoment[]): { added: readonly CutSection[]; isFull: boolean } {
      // Kept from before `apply`, which makes `cuts.sections` compute a new list. The comparisons
      // below are by identity and need the old objects.
      const before: readonly CutSection[] = cuts.sections.value
      let next = before
      let isFull = false
      for (const { offsetSec } of wanted) {
        const around = clipWindowAround(offsetSec, durationSec.value)
        const more = addSectionAround(next, offsetSec, around, durationSec.value)
        // A list that doesn't fit is dropped and `next` stays at the last one that did. The loop
        // goes on, so later moments that already lie in a section don't suffer from it.
        if (fitsCutPlan(more, durationSec.value)) next = more
        else isFull = true
      }
      // All new sections are applied together and so stored once. If the list is still the same
      // one, no save is started.
      if (next !== before) cuts.apply(next)
      return { added: next.filter((section) => !before.includes(section)), isFull }
    },
    /** Names each section after its first moment. */
    named: (sections: readonly IndexedSection[]): IndexedSection[] =>
      sections.map((section) => {
        // The moments come sorted, so this is the earliest. A section that has a label, or holds
        // no moments, is returned as it is.
        const [first] = momentsInRange(moments.value, section)
        return first && !section.label ? { ...section, label: nameOf(first) } : section
      }),
    // Makes one clip for each moment, and these may overlap: moments at 100 and 105 s give 88 to
    // 106 and 93 to 111. The index counts from 0 in order of time, not in the order given.
    clipsOf: (wanted: readonly StreamMoment[]): IndexedSection[] =>
      wanted
        .toSorted((a, b) => a.offsetSec - b.offsetSec)
        .map((moment, index) => ({
          ...clipWindowAround(moment.offsetSec, durationSec.value),
          index,
          label: nameOf(moment),
        })),

    region: computed(() => regionAt(record.value?.facecam ?? [], player.time)),
    setRegion(region: FrameRegion | null) {
      // The region is set at the playhead's place at the time of the call. The same new list goes
      // into the record and to the host.
      const facecam = setRegionAt(record.value?.facecam, player.time, region)
      void edit({ facecam }, async (id) => getBridge()?.vod?.setFacecam(id, facecam))
    },
  })
}
