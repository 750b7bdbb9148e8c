import type { RowSelection } from './row-selection.ts'
import type { TableAction, TableColumn } from './table-column.ts'

/** What rows and cards are drawn from. */
export interface TableView<Row> {
  readonly label: string
  readonly rows: readonly Row[]
  readonly columns: readonly TableColumn<Row>[]
  idOf(row: Row): string
  /** What its first column says. */
  nameOf(row: Row): string
  readonly actionsOf?: ((row: Row) => readonly TableAction[]) | undefined
  readonly selection?: RowSelection | undefined
  readonly isLoading: boolean
  /** How many rows to hint at while there are none. */
  readonly skeletons: number
}
