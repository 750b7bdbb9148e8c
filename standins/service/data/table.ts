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
/** What stands between two rows in the file. Lines within a row, which older files have, begin with more blanks. */
const BETWEEN_ROWS = ',\n {'
/** Files are read in parts of about this size, as a large one doesn't fit into one string. */
const PART_BYTES = 1_000_000

/** Rows of one kind, kept in one JSON file. They are replaced, never changed in place, as each is only written once. */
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

export function createTable<Row extends object>({ folder, name, idOf, samples, usual }: TableOptions<Row>): Table<Row> {
  const path = join(folder, `${name}.json`)
  let isChanged = false
  let pending: NodeJS.Timeout | undefined
  let savedAt = 0
  let isClosed = false
  const listed = new WeakMap<Row, Buffer>()
  let rows = load()

  function load() {
    if (existsSync(path)) {
      try {
        const stored: readonly Row[] = [...rowsIn(readFileSync(path))]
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
    const content = Buffer.concat([...[...rows.values()].map(inList), Buffer.from('\n]')])
    content.write('[') // instead of the first row's comma
    writeWhole(path, content)
    isChanged = false
    savedAt = performance.now()
  }

  /**
   * The row as it stands in the file, behind a comma. This is made once for each row, and not before it is written: large
   * rows may change many times a second.
   */
  function inList(row: Row) {
    const known = listed.get(row)
    if (known) return known
    let json = Buffer.alloc(0)
    try {
      json = Buffer.from(`,\n ${JSON.stringify(row)}`)
    } catch (error) {
      console.warn(`[service] one of the ${name} can't be written, and will be gone after the next start:`, error)
    }
    listed.set(row, json)
    return json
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

function* rowsIn(file: Buffer) {
  let start = 0
  do {
    const next = file.indexOf(BETWEEN_ROWS, start + PART_BYTES)
    const end = next < 0 ? file.length : next
    yield* JSON.parse(`${start > 0 ? '[' : ''}${file.toString('utf8', start, end)}${next < 0 ? '' : ']'}`)
    start = end + 1
  } while (start < file.length)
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
