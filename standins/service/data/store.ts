import { chmodSync } from 'node:fs'
import { setTimeout as delay } from 'node:timers/promises'
import { openRecordsFolder } from './records-folder.ts'
import { createTable, makeFolder, PAUSE_MS, type Table } from './table.ts'

const RETRY_MS = 1000

/** Everything that players change. */
export interface Store {
  /**
   * Opens the table of a topic. This works only once for each name: other topics must ask this one, which knows who may
   * see its records. `usual` has the values of fields that are missing in older rows.
   */
  table<Row extends object>(
    name: string,
    idOf: (row: Row) => string,
    samples?: (now: number) => readonly Row[],
    usual?: Partial<Row>,
  ): Table<Row>
  /** Back to the sample rows. */
  reset(): void
  /**
   * Resolves when everything that has changed by now is written; to false if the disk is full, and it is written later.
   * Calls soon after each other share one write, as each takes longer the more rows there are.
   */
  written(): Promise<boolean>
  /** Writes what is pending; later changes are not kept. */
  close(): void
}

export function createStore({ folder, now }: { folder: string; now: () => number }): Store {
  chmodSync(makeFolder(folder), 0o700) // contains addresses and clips of players
  const records = openRecordsFolder(folder)
  const tables = new Map<string, { reset(): void; save(): void; close(): void }>()
  let settling: NodeJS.Immediate | undefined
  let writing: Promise<boolean> | undefined
  let writtenAt = 0

  function begin() {
    settling = undefined
    records.takeInEarlier()
    settle()
  }

  /** Writes all tables, then marks the folder as complete. */
  function settle() {
    try {
      for (const table of tables.values()) table.save()
      records.settle()
    } catch (error) {
      console.warn('[service] the records could not be written yet:', error)
      setTimeout(settle, RETRY_MS).unref()
    }
  }

  async function write() {
    await delay(Math.max(0, writtenAt + PAUSE_MS - performance.now()))
    writing = undefined
    try {
      for (const table of tables.values()) table.save()
      return true
    } catch (error) {
      console.warn('[service] the records could not be written yet:', error)
      return false
    } finally {
      writtenAt = performance.now()
    }
  }

  return {
    table(name, idOf, samples = () => [], usual = {}) {
      if (tables.has(name)) throw new Error(`Another topic keeps "${name}"`)
      const options = { folder, name, idOf, samples: samples(now()), usual }
      const table = createTable(options)
      tables.set(name, { ...table, reset: () => table.reset(samples(now())) })
      records.complete(table, options)
      settling ??= setImmediate(begin)
      return table
    },
    reset: () => tables.forEach((each) => each.reset()),
    written: () => (writing ??= write()),
    close() {
      clearImmediate(settling)
      if (settling) begin()
      tables.forEach((each) => each.close())
    },
  }
}
