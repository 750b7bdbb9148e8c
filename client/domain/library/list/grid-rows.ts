/** One group of the library, as the grid draws it. */
export interface GridGroup<Cell> {
  key: string
  title: string
  subtitle: string
  cells: readonly Cell[]
}

export type GridRow<Cell> =
  | { kind: 'heading'; key: string; title: string; subtitle: string }
  | { kind: 'cells'; key: string; cells: readonly Cell[] }

/** Sizes in pixels; the grid's and the cards' styles follow them, so that no row has to be measured. */
export interface GridMetrics {
  columns: number
  gapX: number
  heading: number
  cells: number
}

const MIN_CELL = 248
/** More room makes the cells larger. */
const MAX_COLUMNS = 5
const GAP = 16
const PHONE_GAP = 12
const ROW_GAP = 24
const HEADING = 40
/** Below the picture: a distance, a title and a line. On phones the title may take two, and another line follows. */
const CARD_FOOT = 12 + 36
const PHONE_CARD_FOOT = 12 + 72

export function gridMetrics(width: number, isPhone: boolean): GridMetrics {
  const gapX = isPhone ? PHONE_GAP : GAP
  const fitting = Math.max(1, Math.floor((width + gapX) / (MIN_CELL + gapX)))
  const columns = isPhone ? 2 : Math.min(MAX_COLUMNS, fitting)
  const picture = (((width - gapX * (columns - 1)) / columns) * 9) / 16
  return { columns, gapX, heading: HEADING, cells: picture + (isPhone ? PHONE_CARD_FOOT : CARD_FOOT) + ROW_GAP }
}

export function gridRows<Cell extends { key: string }>(
  groups: readonly GridGroup<Cell>[],
  columns: number,
): GridRow<Cell>[] {
  const rows: GridRow<Cell>[] = []
  for (const { key, title, subtitle, cells } of groups) {
    if (title) rows.push({ kind: 'heading', key: `heading-${key}`, title, subtitle })
    for (let start = 0; start < cells.length; start += columns) {
      const row = cells.slice(start, start + columns)
      rows.push({ kind: 'cells', key: `${key}-${start}`, cells: row })
    }
  }
  return rows
}
