import { chmodSync, existsSync, readFileSync, readdirSync, renameSync } from 'node:fs'
import { join } from 'node:path'
import { createTable, makeFolder, writeWhole, type Table } from './table.ts'

/** Goes up when stored records change their shape, or when there is much more to see in the samples. */
const RECORDS_VERSION = '7'

/** Everything that players change. */
export interface Store {
  /**
   * Opens the table that a topic keeps its records in. This works once for each name: whoever else needs the records
   * asks the topic, which knows who may see them.
   */
  table<Row>(name: string, idOf: (row: Row) => string, samples?: (now: number) => readonly Row[]): Table<Row>
  /** Back to the sample rows. */
  reset(): void
  /** Writes what is pending; later changes are not kept. */
  close(): void
}

export function createStore({ folder, now }: { folder: string; now: () => number }): Store {
  chmodSync(makeFolder(folder), 0o700) // it holds addresses and clips of its players
  setOldRecordsAside(folder)
  const tables = new Map<string, Pick<Table<unknown>, 'reset' | 'close'>>()

  return {
    table(name, idOf, samples = () => []) {
      if (tables.has(name)) throw new Error(`Another topic keeps "${name}"`)
      const table = createTable({ folder, name, idOf, samples: () => samples(now()) })
      tables.set(name, table)
      return table
    },
    reset: () => tables.forEach((each) => each.reset()),
    close: () => tables.forEach((each) => each.close()),
  }
}

/** Records that an older service left go into a folder of their own, and the samples start anew. */
function setOldRecordsAside(folder: string) {
  const marker = join(folder, 'records-version')
  const found = existsSync(marker) ? readFileSync(marker, 'utf8') : '1'
  if (found === RECORDS_VERSION) return
  for (const name of readdirSync(folder).filter((file) => file.endsWith('.json'))) {
    renameSync(join(folder, name), join(makeFolder(join(folder, `records-${found}`)), name))
  }
  writeWhole(marker, RECORDS_VERSION)
}
