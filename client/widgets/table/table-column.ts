/** How a state's word is coloured. */
export type TableTone = 'success' | 'warning' | 'danger' | 'info' | 'muted'

export const TONE_COLORS: Readonly<Record<TableTone, string>> = {
  success: 'text-success',
  warning: 'text-warning',
  danger: 'text-danger',
  info: 'text-blue-400',
  muted: 'text-muted',
}

export interface TableColumn<Row, Key extends string = string> {
  /** Names the slot of its cells: `cell-…`. */
  readonly key: Key
  readonly label: string
  /** What the cell says. A day or a time is given as the service writes it. */
  readonly value?: (row: Row) => string | number | null | undefined
  /** Numbers and times stand at the right. */
  readonly kind?: 'text' | 'number' | 'day' | 'time'
  /** For a column that tells a state. */
  readonly tone?: (row: Row) => TableTone
}

export interface TableAction {
  readonly key: string
  readonly label: string
  /** Stands for the label where there is room for only that. */
  readonly icon?: string
  /** Cannot be undone. */
  readonly danger?: boolean
  readonly disabled?: boolean
  readonly busy?: boolean
  readonly run: () => unknown
}

export const isAtRight = ({ kind = 'text' }: TableColumn<never>) => kind !== 'text'

/** In pixels, below which a column is no pleasure to read. The first one names the row and needs more. */
const LEAST = { text: 96, number: 88, day: 80, time: 120 }
const [FIRST, BOX, BUTTONS] = [80, 36, 100]

export const leastTableWidth = (columns: readonly TableColumn<never>[], hasBoxes: boolean, hasButtons: boolean) =>
  columns.reduce((width, { kind = 'text' }) => width + LEAST[kind], FIRST) +
  (hasBoxes ? BOX : 0) +
  (hasButtons ? BUTTONS : 0)
