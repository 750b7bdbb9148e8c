import { defined } from '../../../shared/defined.ts'
import { clipHandlesFor } from '../../../shared/game-events/catalogue.ts'
import { clampText, isMomentCategory, markerCategoryOf, markerLabelOf } from '../../../shared/moments.ts'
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

/** Moments this close together are one event that the game has reported in two ways. */
const AT_ONCE_MS = 1_500

/** Whether a multi-kill was reported again when it had grown, so that only the later one counts. */
function isOutgrown({ offsetMs, owGameId = '' }: VodMoment, streaks: readonly VodMoment[]) {
  const gapMs = clipHandlesFor(owGameId).clusterGapSec * 1000
  return streaks.some((later) => later.offsetMs > offsetMs && later.offsetMs - offsetMs <= gapMs)
}

/**
 * Leaves out doubles: a recording has an ace also as a multi-kill, and goals and growing multi-kills as often as the
 * game has reported them.
 */
export function countedOnce(moments: readonly VodMoment[]): readonly VodMoment[] {
  const told = moments.filter(({ source }) => source === 'gep').toSorted((a, b) => a.offsetMs - b.offsetMs)
  const ofGame = (category: string, { owGameId }: VodMoment) =>
    told.filter((moment) => moment.category === category && moment.owGameId === owGameId)
  function repetitionOf(moment: VodMoment) {
    if (moment.category === 'multikill')
      return isOutgrown(moment, [...ofGame('multikill', moment), ...ofGame('ace', moment)]) ? moment : undefined
    if (moment.category === 'ace')
      return ofGame('multikill', moment).find(({ offsetMs }) => offsetMs >= moment.offsetMs - AT_ONCE_MS)
    if (moment.category !== 'goal') return undefined
    const goals = ofGame('goal', moment)
    const next = goals[goals.indexOf(moment) + 1]
    return next && next.offsetMs - moment.offsetMs <= AT_ONCE_MS ? next : undefined
  }
  const repeated = new Set(told.map(repetitionOf))
  return moments.filter((moment) => !repeated.has(moment))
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
  const moments = countedOnce(vod.moments).flatMap((moment): ClipMarker[] => {
    const category = categoryOf(moment)
    const ownName = isMomentCategory(moment.category) ? markerLabelOf(moment.category) : undefined
    const label = itemLabel(vod, { id: moment.externalId, label: moment.label ?? ownName })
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
