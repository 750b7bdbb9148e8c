import {
  closeSync,
  existsSync,
  fsyncSync,
  mkdirSync,
  openSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { whileLockedSync } from '../../../desktop/files/move-file.ts'

const RETRY_MS = 1000
/** Writing takes longer the more rows there are. With a pause, a thousand requests a second don't wait for it. */
export const PAUSE_MS = 200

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
  /** Replaces all rows. */
  reset(rows: readonly Row[]): void
  /** Writes pending changes. Throws if the file can't be written. */
  save(): void
  /** Writes pending changes for the last time. Later ones only stay in memory, as the folder may be deleted by then. */
  close(): void
}

export interface TableOptions<Row> {
  folder: string
  name: string
  idOf: (row: Row) => string
  /** The rows of a table that has no file yet. */
  samples: readonly Row[]
  /** Values of fields that are missing in older rows. */
  usual?: Partial<Row>
}

export function createTable<Row>({ folder, name, idOf, samples, usual }: TableOptions<Row>): Table<Row> {
  const path = join(folder, `${name}.json`)
  let isChanged = false
  let pending: NodeJS.Timeout | undefined
  let savedAt = 0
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
    // Samples refer to those in other tables. So all are stored now, and later changes of the samples can't separate
    // them.
    if (first.size > 0) changed()
    return first
  }

  function byId(list: readonly Row[]) {
    return new Map(list.map((row) => [idOf(row), row]))
  }

  /** Writes soon, so that changes that are made together are written once. */
  function changed() {
    isChanged = true
    if (!isClosed) pending ??= setTimeout(saveOrRetry, Math.max(0, savedAt + PAUSE_MS - performance.now()))
  }

  /** Tries again later if the disk is full, or another program has locked the file. */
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
    savedAt = performance.now()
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

/** Writes to a temporary file, then renames it, so that there is always a complete file, even after a crash. */
export function writeWhole(path: string, content: string | Uint8Array, mode = 0o644): void {
  const work = `${path}.tmp`
  const file = openSync(work, 'w', mode)
  try {
    writeFileSync(file, content)
    fsyncSync(file)
  } catch (error) {
    rmSync(work, { force: true }) // on a full disk, it would take the last room
    throw error
  } finally {
    closeSync(file)
  }
  whileLockedSync(() => renameSync(work, path))
}

export function makeFolder(path: string): string {
  mkdirSync(path, { recursive: true })
  return path
}
