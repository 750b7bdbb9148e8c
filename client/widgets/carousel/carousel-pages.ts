interface Row {
  readonly count: number
  readonly columns: number
  /** How many cards the row moves on at once. */
  readonly step: number
}

/** As many cards as wanted, but only as many as fit without getting narrower than `minItemWidth`. */
export const columnsFor = (width: number, wanted: number, minItemWidth: number) =>
  Math.max(1, width > 0 ? Math.min(wanted, Math.floor(width / minItemWidth)) : wanted)

export const pageCount = ({ count, columns, step }: Row) => Math.max(1, Math.ceil((count - columns) / step) + 1)

/** The last page is always full, so it may repeat cards of the page before. */
const firstCardOf = (page: number, { count, columns, step }: Row) => Math.max(0, Math.min(page * step, count - columns))

/** How far the row has moved, in percent of its visible width. */
export const trackOffset = (page: number, row: Row) => (firstCardOf(page, row) / row.columns) * 100

export function stepPage(page: number, delta: number, pages: number, circular: boolean): number {
  const next = page + delta
  return circular ? (next + pages) % pages : Math.min(Math.max(next, 0), pages - 1)
}

/** The page on which this card is visible. Stays on the current page if it is visible there. */
export function pageShowing(card: number, page: number, row: Row): number {
  const shows = (each: number) => {
    const first = firstCardOf(each, row)
    return card >= first && card < first + row.columns
  }
  if (shows(page)) return page
  const found = Array.from({ length: pageCount(row) }, (_, each) => each).find(shows)
  return found ?? page
}
