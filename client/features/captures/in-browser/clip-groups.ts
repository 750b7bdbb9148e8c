/*
 * Turns the shown cloud clips into the groups that the grid draws. Sorted by date, they become a
 * pinned group followed by groups by recency; any other order gives a single group. Labels are
 * added in a second step, so a change of the counted kind doesn't sort the clips into groups
 * again.
 */
import { computed, type Ref } from 'vue'
import { useClock } from '../../../core/time/clock.ts'
import { cloudClipDate, cloudClipGameName, type CloudClip } from '../../../domain/cloud/index.ts'
import type { GridGroup } from '../../../domain/library/list/grid-rows.ts'
import {
  groupByRecency,
  useMonthGroupLabels,
  type GroupedKind,
  type RecencyGroup,
} from '../../../domain/library/list/recency-groups.ts'
import type { CloudLibrary } from './use-cloud-library.ts'

interface ClipCell {
  key: string
  clip: CloudClip
}

/** Groups the listed clips for the grid: by date with headings, otherwise as one group. */
export function useClipGroups({ shown, sort }: CloudLibrary, counted: Readonly<Ref<GroupedKind>>) {
  const labels = useMonthGroupLabels()
  const clock = useClock()

  const dated = computed<RecencyGroup<CloudClip>[]>(() => {
    if (sort.value !== 'date') return [{ key: 'all', kind: 'all', items: [...shown.value] }]
    const pinned = shown.value.filter((clip) => clip.pinned)
    // Cutting by count relies on that order: with 2 pinned clips among 5, the last 3 remain. A
    // pinned clip further down would appear twice and push an unpinned one out.
    const others = shown.value.slice(pinned.length) // pinned clips come first
    // Reading the clock here makes the groups move on as time passes.
    const groups = groupByRecency(others, (clip) => Date.parse(cloudClipDate(clip)), clock.value)
    return pinned.length > 0 ? [{ key: 'pinned', kind: 'pinned', items: pinned }, ...groups] : groups
  })

  return computed<readonly GridGroup<ClipCell>[]>(() =>
    dated.value.map((group) => {
      const title = labels.title(group)
      return {
        key: group.key,
        title,
        subtitle: title && labels.subtitle(group, counted.value, (clip) => cloudClipGameName(clip) ?? ''),
        cells: group.items.map((clip) => ({ key: clip.cloudClipId, clip })),
      }
    }),
  )
}
