/** The colour of a text that names a state. */
export type TableTone = 'success' | 'warning' | 'danger' | 'info' | 'muted'

export const TONE_COLORS: Readonly<Record<TableTone, string>> = {
  success: 'text-success',
  warning: 'text-warning',
  danger: 'text-danger',
  info: 'text-blue-400',
  muted: 'text-muted',
}

export interface TableColumn<Row, Key extends string = string> {
  /** Also names the slot for its cells: `cell-…`. */
  readonly key: Key
  readonly label: string
  /** The text of a cell. Days and times are in the service's format. */
  readonly value?: (row: Row) => string | number | null | undefined
  /** Numbers and times are aligned to the right. */
  readonly kind?: 'text' | 'number' | 'day' | 'time'
  /** For a column that shows a state. */
  readonly tone?: (row: Row) => TableTone
}

export interface TableAction {
  readonly key: string
  readonly label: string
  /** Replaces the label if there is little room. */
  readonly icon?: string
  /** Can't be undone. */
  readonly danger?: boolean
  readonly disabled?: boolean
  readonly busy?: boolean
  readonly run: () => unknown
}

export const isAtRight = ({ kind = 'text' }: TableColumn<never>) => kind !== 'text'

/** The least widths for readable columns, in pixels. The first column names the row and needs more. */
const LEAST = { text: 96, number: 88, day: 80, time: 120 }
const [FIRST, BOX, BUTTONS] = [80, 36, 100]

export const leastTableWidth = (columns: readonly TableColumn<never>[], hasBoxes: boolean, hasButtons: boolean) =>
  columns.reduce((width, { kind = 'text' }) => width + LEAST[kind], FIRST) +
  (hasBoxes ? BOX : 0) +
  (hasButtons ? BUTTONS : 0)
