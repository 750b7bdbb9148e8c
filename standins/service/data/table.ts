import { closeSync, existsSync, fsyncSync, mkdirSync, openSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { whileLockedSync } from '../../../desktop/files/move-file.ts'

const RETRY_MS = 1000

/** Rows of one kind, kept in one JSON file. */
export interface Table<Row> {
  all(): readonly Row[]
  get(id: string): Row | undefined
  find(test: (row: Row) => boolean): Row | undefined
  filter(test: (row: Row) => boolean): Row[]
  /** Adds the row, or replaces the one with its id. */
  put(row: Row): Row
  /** Changes some fields of the row with this id. */
  change(id: string, fields: Partial<Row>): Row | undefined
  remove(test: (row: Row) => boolean): number
  /** These rows in place of all. */
  reset(rows: readonly Row[]): void
  /** Writes what is pending. Fails where that cannot be written just now. */
  save(): void
  /** Writes what is pending, for the last time. Changes after that stay in memory, as the folder may be gone. */
  close(): void
}

interface TableOptions<Row> {
  folder: string
  name: string
  idOf: (row: Row) => string
  /** Its rows until there are others. */
  samples: readonly Row[]
  /** Counts where a stored row lacks a field. */
  usual?: Partial<Row>
}

export function createTable<Row>({ folder, name, idOf, samples, usual }: TableOptions<Row>): Table<Row> {
  const path = join(folder, `${name}.json`)
  let isChanged = false
  let pending: NodeJS.Immediate | undefined
  let isClosed = false
  let rows = load()

  function load() {
    if (existsSync(path)) {
      try {
        const stored: readonly Row[] = JSON.parse(readFileSync(path, 'utf8'))
        return byId(usual ? stored.map((row) => ({ ...usual, ...row })) : stored)
      } catch (error) {
        const aside = `${path}.damaged-${Date.now()}`
        renameSync(path, aside)
        console.warn(`[service] ${name} was damaged and is now in ${aside}:`, error)
      }
    }
    const first = byId(samples)
    // The samples of all tables belong together, so they are kept as they are now.
    if (first.size > 0) changed()
    return first
  }

  function byId(list: readonly Row[]) {
    return new Map(list.map((row) => [idOf(row), row]))
  }

  /** Changes of one turn are written together. */
  function changed() {
    isChanged = true
    if (!isClosed) pending ??= setImmediate(saveOrRetry)
  }

  /** A full disk, or a program that holds the file, must not end the service. */
  function saveOrRetry() {
    pending = undefined
    try {
      save()
    } catch (error) {
      console.warn(`[service] ${name} could not be written yet:`, error)
      setTimeout(changed, RETRY_MS).unref()
    }
  }

  function save() {
    if (!isChanged || isClosed) return
    writeWhole(path, JSON.stringify([...rows.values()], null, 1))
    isChanged = false
  }

  return {
    all: () => [...rows.values()],
    get: (id) => rows.get(id),
    find: (test) => [...rows.values()].find(test),
    filter: (test) => [...rows.values()].filter(test),
    put(row) {
      rows.set(idOf(row), row)
      changed()
      return row
    },
    change(id, fields) {
      const row = rows.get(id)
      return row && this.put({ ...row, ...fields })
    },
    remove(test) {
      const gone = [...rows].filter(([, row]) => test(row))
      for (const [id] of gone) rows.delete(id)
      if (gone.length > 0) changed()
      return gone.length
    },
    reset(wanted) {
      rows = byId(wanted)
      changed()
    },
    save,
    close() {
      saveOrRetry()
      isClosed = true
    },
  }
}

/** Writes beside the target, flushes, then moves over it, so that a stop at any moment leaves a whole file. */
export function writeWhole(path: string, content: string | Uint8Array, mode = 0o644): void {
  const work = `${path}.tmp`
  const file = openSync(work, 'w', mode)
  try {
    writeFileSync(file, content)
    fsyncSync(file)
  } finally {
    closeSync(file)
  }
  whileLockedSync(() => renameSync(work, path))
}

export function makeFolder(path: string): string {
  mkdirSync(path, { recursive: true })
  return path
}
