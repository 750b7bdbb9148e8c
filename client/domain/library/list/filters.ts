import { isOwnCapture, type LibraryItem } from '../../captures/items.ts'

export const ALL = 'all'

export const SORT_KEYS = ['newest', 'date', 'oldest', 'game', 'size', 'duration'] as const
export type SortKey = (typeof SORT_KEYS)[number]

export const SOURCE_FILTERS = ['both', 'kestova', 'imported', 'shared'] as const
export type SourceFilter = (typeof SOURCE_FILTERS)[number]

export interface GameGroup {
  key: string
  /** The way in which most captures write the game's name. */
  label: string
  count: number
}

export interface ExperienceChip {
  key: string
  name: string
  count: number
  iconUrl?: string | undefined
}

/** `isReceived` tells what a friend sent; that counts as neither recorded nor imported. */
export function filterSource(
  items: readonly LibraryItem[],
  source: SourceFilter,
  isReceived: (item: LibraryItem) => boolean,
): readonly LibraryItem[] {
  if (source === 'both') return items
  if (source === 'shared') return items.filter(isReceived)
  return items.filter((item) => !isReceived(item) && isOwnCapture(item) === (source === 'kestova'))
}
