const range = (from: number, to: number) => Array.from({ length: to - from }, (_, index) => from + index)

/**
 * The pages that a pager offers, counted from 0: the first, the last and those around the current one, with gaps
 * between. The number of places is always the same, so that no button moves while paging.
 */
export function shownPages(current: number, count: number, places: number): (number | 'gap')[] {
  if (count <= places) return range(0, count)
  const atEdge = places - 2
  if (current < atEdge - 1) return [...range(0, atEdge), 'gap', count - 1]
  if (current > count - atEdge) return [0, 'gap', ...range(count - atEdge, count)]
  const around = (places - 5) / 2
  return [0, 'gap', ...range(current - around, current + around + 1), 'gap', count - 1]
}
