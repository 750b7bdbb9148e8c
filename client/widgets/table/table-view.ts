import type { RowSelection } from './row-selection.ts'
import type { TableAction, TableColumn } from './table-column.ts'

/** What table and cards are drawn from. */
export interface TableView<Row> {
  readonly label: string
  readonly rows: readonly Row[]
  readonly columns: readonly TableColumn<Row>[]
  idOf(row: Row): string
  /** The row's name, from the first column. */
  nameOf(row: Row): string
  readonly actionsOf?: ((row: Row) => readonly TableAction[]) | undefined
  readonly selection?: RowSelection | undefined
  readonly isLoading: boolean
  /** How many placeholder rows to show while loading. */
  readonly skeletons: number
}
