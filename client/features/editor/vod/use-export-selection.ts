import { computed, shallowRef, watch } from 'vue'
import { useI18n } from 'vue-i18n'
import { defined } from '../../../../shared/defined.ts'
import type { ExportSourceMoment } from '../../../../shared/bridge/exports.ts'
import type { TrimSection } from '../../../../shared/records/library.ts'
import type { VodRecord } from '../../../../shared/records/vod.ts'
import type { CutSection } from './cut-sections.ts'
import { momentsInRange, type StreamMoment } from './stream-moments.ts'

interface SelectionOptions {
  record: () => VodRecord | undefined
  moments: () => readonly StreamMoment[]
  sections: () => readonly CutSection[]
}

/** What the player has selected for a video editor: moments, and whole sections. */
export function useExportSelection({ record, moments, sections }: SelectionOptions) {
  const { t } = useI18n()
  const selected = shallowRef<ReadonlySet<string>>(new Set())

  /** A section without moments gets one, so that it can be exported. */
  const held = computed(() =>
    sections().map((section, index): readonly StreamMoment[] => {
      const inside = momentsInRange(moments(), section)
      if (inside.length > 0) return inside
      const label = t('pages.captures.vod.cuts.section', { n: index + 1 })
      const { startSec } = section
      return [{ id: `cut-${startSec}`, offsetSec: startSec, source: 'hotkey', category: 'custom', label }]
    }),
  )
  const cutIds = computed(() => held.value.flat().map(({ id }) => id))

  function select(ids: readonly string[], isOn: boolean) {
    const next = new Set(selected.value)
    for (const id of ids) {
      if (isOn) next.add(id)
      else next.delete(id)
    }
    selected.value = next
  }

  watch([moments, held], ([all, now], [, before]) => {
    // A section whose edge was moved may hold other moments. If it was selected as a whole, it stays so.
    const wasWhole = (index: number) => before[index]?.every(({ id }) => selected.value.has(id))
    const whole = now.length === before.length ? now.filter((_, index) => wasWhole(index)).flat() : []
    const added = whole.flatMap(({ id }) => (selected.value.has(id) ? [] : id))
    if (added.length > 0) select(added, true)

    const known = new Set([...all.map(({ id }) => id), ...cutIds.value])
    const gone = [...selected.value].filter((id) => !known.has(id))
    if (gone.length > 0) select(gone, false)
  })

  /** Moments that the host can't find in its record of the recording, so they are sent with the request. */
  const extraMoments = computed<ExportSourceMoment[]>(() => {
    const journal = new Set(record()?.moments.map(({ externalId }) => externalId))
    const listed = new Set(moments().map(({ id }) => id))
    const sectionsOnly = held.value.flat().filter(({ id }) => !listed.has(id) && selected.value.has(id))
    return [...moments().filter(({ id }) => !journal.has(id)), ...sectionsOnly].map(
      ({ id, offsetSec, category, source, label }) => defined({ id, offsetSec, category, source, label }),
    )
  })

  /** Sections of which everything is selected. They are exported from their start to their end. */
  const cuts = computed(() =>
    sections()
      .filter((_, index) => held.value[index]?.every(({ id }) => selected.value.has(id)))
      .map(({ startSec, endSec }): TrimSection => ({ startSec, endSec })),
  )

  return {
    selected,
    extraMoments,
    cuts,
    areCutsSelected: computed(() => cutIds.value.length > 0 && cutIds.value.every((id) => selected.value.has(id))),
    toggle: (id: string) => select([id], !selected.value.has(id)),
    deselect: (id: string) => select([id], false),
    selectCuts: (isOn: boolean) => select(cutIds.value, isOn),
  }
}
