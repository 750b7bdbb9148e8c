/*
 * Turns the groups of the library view into groups of grid cells and puts captures that are still
 * being made before the finished ones. The live stream, pending clips and styled clips are
 * computed separately, each with its own rule for the tabs and filters that show it, and then
 * joined. The joined cells go into the group for today, which is added if the list is sorted by
 * date and lacks one, or else into the first group.
 */
import { computed } from 'vue'
import type { PendingClip } from '../../../../shared/records/library.ts'
import { itemTitle, type LibraryItem } from '../../../domain/captures/items.ts'
import { ALL } from '../../../domain/library/list/filters.ts'
import type { GridGroup } from '../../../domain/library/list/grid-rows.ts'
import { useMonthGroupLabels, type RecencyGroup } from '../../../domain/library/list/recency-groups.ts'
import { useStyleApplyJobs } from '../../../domain/style-packs/apply/apply-jobs.ts'
import type { LocalCaptures } from '../disk/local-captures.ts'
import { isProcessing } from '../editing/viewer.ts'
import type { Streams } from '../streams/use-streams.ts'
import type { LibraryView } from './use-library-view.ts'

/** A cell of the grid: an item of the library, or one that is still being made. */
export type LibraryCell =
  | { kind: 'item'; key: string; item: LibraryItem }
  | { kind: 'live'; key: string; startedMs: number | null | undefined }
  | {
      kind: 'pending'
      key: string
      stage: PendingClip['stage']
      title?: string
      game?: string
      /**
       * The clip that this one is made from, or the listed item itself while it is processed.
       */
      source?: LibraryItem
      /** From 0 to 1, if known. A function, because it changes every second and only its card must be drawn again. */
      progress?: () => number
    }

/**
 * A listed clip that is still processed is drawn as pending. It keeps its id as the key, so the
 * cell stays the same one when the clip is done.
 */
function cellOf(item: LibraryItem): LibraryCell {
  if (!isProcessing(item) || item.kind !== 'clip' || !item.processing) return { kind: 'item', key: item.id, item }
  const title = itemTitle(item) ?? item.game
  return { kind: 'pending', key: item.id, stage: item.processing, title, game: item.game, source: item }
}

/** The groups of the page. Items that are still being made come first under today. */
export function useLibraryCells(view: LibraryView, local: LocalCaptures, streams: Streams) {
  const labels = useMonthGroupLabels()
  const { jobs, estimateFor } = useStyleApplyJobs()

  // A clip that is being captured has no source yet. Without a source, or if it isn't listed, the
  // cell shows only its stage.
  function cellOfPending({ id, stage, sourceClipId }: PendingClip): LibraryCell {
    const source = stage === 'capturing' ? undefined : local.clips.value.find((clip) => clip.id === sourceClipId)
    if (!source) return { kind: 'pending', key: id, stage }
    return { kind: 'pending', key: id, stage, title: itemTitle(source) ?? source.game, game: source.game, source }
  }

  const pending = computed(() => {
    const isOwnSource = view.source.value === 'both' || view.source.value === 'kestova'
    // Clips in the making are the player's own captures, so on the clips tab they are hidden if
    // the source filter excludes those.
    const isShown = view.tab.value === 'renders' || (view.tab.value === 'clips' && isOwnSource)
    if (!isShown || local.pending.value.length === 0) return []
    // A pending clip is dropped once its finished clip is listed, or it would appear twice. Those
    // in the styling stage belong to the renders tab, all others to clips.
    const listed = new Set(local.clips.value.map(({ id }) => id))
    return local.pending.value
      .filter(
        ({ clipId, stage }) => !listed.has(clipId ?? '') && (stage === 'styling') === (view.tab.value === 'renders'),
      )
      .map(cellOfPending)
  })

  /** Styled clips that the service is still making. The program only lists those that it makes itself. */
  const styled = computed(() => {
    if (view.tab.value !== 'renders') return []
    // Clips that already have a pending entry. A job for one of them is skipped, so that the same
    // work isn't shown twice.
    const sources = new Set(local.pending.value.map(({ sourceClipId }) => sourceClipId))
    return [...jobs.values()].flatMap((job): LibraryCell[] => {
      const source = local.clips.value.find(({ id }) => id === job.clipId)
      const isUnderWay = job.phase === 'rendering' || job.phase === 'compositing'
      if (!source || !isUnderWay || sources.has(source.id)) return []
      // The estimate is read when the card calls this, not here. Otherwise each change of it would
      // compute all groups again.
      const progress = () => estimateFor(job).fraction
      const { clipName: title } = job
      return [
        { kind: 'pending', key: `style-${source.id}`, stage: 'styling', title, game: source.game, source, progress },
      ]
    })
  })

  const live = computed<LibraryCell[]>(() => {
    // A running stream has no recording to match yet, so a chosen game or a search hides it.
    const isShown = view.tab.value === 'vods' && view.game.value === ALL && !view.search.value.trim()
    const stream = isShown && streams.live.value
    return stream ? [{ kind: 'live', key: 'live', ...stream }] : []
  })
  const underWay = computed(() => [...live.value, ...pending.value, ...styled.value])

  /** Adds a group for today if there is none, because that is where a new capture will be listed. */
  function withToday(groups: readonly RecencyGroup<LibraryItem>[]): readonly RecencyGroup<LibraryItem>[] {
    const isDated = view.sort.value === 'date'
    if (underWay.value.length === 0 || !isDated || groups.some(({ kind }) => kind === 'today')) return groups
    const pinned = groups.filter(({ kind }) => kind === 'pinned')
    // Relies on pinned groups being at the front: as many groups are cut off there as were found.
    // Pinned, May and April become pinned, today, May and April.
    return [...pinned, { key: 'today', kind: 'today', items: [] }, ...groups.slice(pinned.length)]
  }

  return computed<readonly GridGroup<LibraryCell>[]>(() => {
    const groups = withToday(view.groups.value)
    // Taken from the same array as the groups mapped below, because they are compared by identity.
    const first = groups.find(({ kind }) => kind === 'today') ?? groups[0]
    const counted = view.listedTab.value
    return groups.map((group) => {
      const title = labels.title(group)
      const cells = group.items.map(cellOf)
      return {
        key: group.key,
        title,
        subtitle: title && labels.subtitle(group, counted, (item) => item.game.trim()),
        cells: group === first ? [...underWay.value, ...cells] : cells,
      }
    })
  })
}
