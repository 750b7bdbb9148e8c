import { defined } from '../../../shared/defined.ts'
import { clampText, isMomentCategory, markerCategoryOf } from '../../../shared/moments.ts'
import type { ClipMarker, TrimSection } from '../../../shared/records/library.ts'
import { MAX_MOMENT_LABEL, type VodMoment, type VodRecord } from '../../../shared/records/vod.ts'

const MAX_CUSTOM_MARKERS = 50

/** The player's own label comes before the one that an item was made with. */
export function itemLabel(
  { momentLabels = {} }: Pick<VodRecord, 'momentLabels'>,
  { id, label }: { id?: string | undefined; label?: string | undefined },
): string | undefined {
  return (id !== undefined && Object.hasOwn(momentLabels, id) ? momentLabels[id] : label) || undefined
}

function categoryOf({ source, category }: VodMoment) {
  if (source !== 'gep') return 'custom'
  return isMomentCategory(category) ? markerCategoryOf(category) : undefined
}

const customMarkers = (vod: VodRecord, items: readonly { id?: string; offsetSec: number; label?: string }[] = []) =>
  items.map((item): ClipMarker =>
    defined({ atSec: item.offsetSec, category: 'custom' as const, label: itemLabel(vod, item) }),
  )

const byTime = (markers: readonly ClipMarker[]) => markers.toSorted((a, b) => a.atSec - b.atSec)

/** The markers of a recording's moments and pins; nothing when it has none. */
export function vodMomentMarkers(vod: VodRecord): ClipMarker[] | undefined {
  const moments = vod.moments.flatMap((moment): ClipMarker[] => {
    const category = categoryOf(moment)
    const label = itemLabel(vod, { id: moment.externalId, label: moment.label })
    return category ? [defined({ atSec: moment.offsetMs / 1000, category, label })] : []
  })
  const markers = byTime([...moments, ...customMarkers(vod, vod.pins)])
  return markers.length > 0 ? markers : undefined
}

/** The markers inside the sections, moved to where they stand in a cut that plays these one after another. */
export function vodCutMarkers(vod: VodRecord, sections: readonly TrimSection[]): ClipMarker[] {
  const all = byTime([...(vodMomentMarkers(vod) ?? []), ...customMarkers(vod, vod.twitchMarkers)])
  const markers: ClipMarker[] = []
  let playedSec = 0
  let customCount = 0
  for (const { startSec, endSec } of sections) {
    for (const marker of all) {
      if (marker.atSec < startSec || marker.atSec >= endSec) continue
      const isCustom = marker.category === 'custom'
      if (isCustom && customCount === MAX_CUSTOM_MARKERS) continue
      if (isCustom) customCount += 1
      const label = isCustom && marker.label ? clampText(marker.label, MAX_MOMENT_LABEL) : marker.label
      markers.push({ ...marker, atSec: playedSec + marker.atSec - startSec, ...(label && { label }) })
    }
    playedSec += endSec - startSec
  }
  return markers
}
