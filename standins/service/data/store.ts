import { createTable, makeFolder, type Table } from './table.ts'

/** Everything that players change. */
export interface Store {
  /**
   * Opens the table that a topic keeps its records in. This works once for each name: whoever else needs the records
   * asks the topic, which knows who may see them.
   */
  table<Row>(name: string, idOf: (row: Row) => string, samples?: (now: number) => readonly Row[]): Table<Row>
  /** Back to the sample rows. */
  reset(): void
  flush(): void
}

export function createStore({ folder, now }: { folder: string; now: () => number }): Store {
  makeFolder(folder)
  const tables = new Map<string, Pick<Table<unknown>, 'reset' | 'flush'>>()

  return {
    table(name, idOf, samples = () => []) {
      if (tables.has(name)) throw new Error(`Another topic keeps "${name}"`)
      const table = createTable({ folder, name, idOf, samples: () => samples(now()) })
      tables.set(name, table)
      return table
    },
    reset: () => tables.forEach((each) => each.reset()),
    flush: () => tables.forEach((each) => each.flush()),
  }
}
