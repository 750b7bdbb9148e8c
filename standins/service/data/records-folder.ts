import { existsSync, readdirSync, readFileSync, renameSync, rmdirSync } from 'node:fs'
import { join } from 'node:path'
import { whileLockedSync } from '../../../desktop/files/move-file.ts'
import { createEarlierRecords, type OpenTable } from './earlier-records.ts'
import { hasShortId, type StoredRow } from './earlier-forms.ts'
import { makeFolder, writeWhole, type Table, type TableOptions } from './table.ts'

/** Never change this number. Earlier versions of the service move all records with another number out of the way. */
const RECORDS_VERSION = '7'
/** Folders of records that were moved out of the way, by this version of the service or another one. */
const ASIDE = /^records-\d+(-from-\d+)?$/

/** Keeps the players' records when an older or newer version of the service takes over the folder. */
export interface RecordsFolder {
  /** Adds new samples to a table. */
  complete<Row>(table: Table<Row>, about: TableOptions<Row>): void
  /** Adds the records of other versions of the service. Call this once all tables are complete. */
  takeInEarlier(): void
  /** Call this once all tables are written. */
  settle(): void
}

export function openRecordsFolder(folder: string): RecordsFolder {
  const marker = join(folder, 'records-version')
  const samplesFile = join(folder, 'known-samples') // no .json, as earlier versions move such files out of the way
  const own = join(folder, `records-${RECORDS_VERSION}`)
  const version = existsSync(marker) ? readFileSync(marker, 'utf8') : undefined
  const hadSamples = version === RECORDS_VERSION || existsSync(own)
  if (version !== RECORDS_VERSION) {
    moveTables(folder, join(folder, `records-${version ?? 1}-from-${Date.now()}`))
    writeWhole(marker, RECORDS_VERSION)
  }
  moveTables(own, folder)

  const given = new Map(readList<[string, readonly string[]]>(samplesFile))
  const tables = new Map<string, OpenTable>()
  /** Folders with the names of the tables whose records were added to those of today. */
  const taken = new Map<string, string[]>()
  let hasNews = false

  return {
    complete(table, about) {
      const { name, idOf, samples } = about
      tables.set(name, { ...about, table } as unknown as OpenTable)
      const ids = samples.map(idOf)
      const known = new Set(given.get(name) ?? (hadSamples ? ids : []))
      // Only adds samples that are new here. One that is known but missing was removed by a player.
      for (const sample of samples) if (!known.has(idOf(sample)) && !table.get(idOf(sample))) table.put(sample)
      if (given.has(name) && ids.every((id) => known.has(id))) return
      given.set(name, [...new Set([...known, ...ids])])
      hasNews = true
    },
    takeInEarlier() {
      const earlier = createEarlierRecords(tables)
      earlier.joinSamples()
      const asides = readdirSync(folder).filter((name) => ASIDE.test(name))
      // Records go before those that are there already. So the oldest folder is the last one.
      for (const aside of asides.toSorted((a, b) => b.localeCompare(a, 'en', { numeric: true }))) {
        const readable: string[] = []
        try {
          earlier.add((name) => {
            const path = join(folder, aside, `${name}.json`)
            if (!existsSync(path)) return []
            const rows = readList<StoredRow>(path)
            if (rows) readable.push(`${name}.json`)
            else console.warn(`[service] ${path} can't be read, and stays there`)
            return rows ?? []
          })
          taken.set(join(folder, aside), readable)
        } catch (error) {
          console.warn(`[service] the records in ${aside} can't be read, and stay there:`, error)
        }
      }
    },
    settle() {
      if (hasNews) writeWhole(samplesFile, JSON.stringify([...given]))
      hasNews = false
      tables.get('posts')?.table.remove(hasShortId)
      const now = Date.now()
      for (const [aside, names] of taken) {
        moveTables(aside, `${aside}-until-${now}`, names)
        if (readdirSync(aside).length === 0) rmdirSync(aside)
      }
      taken.clear()
    },
  }
}

/** Moves the tables' files to another folder, except for those that it has already. */
function moveTables(from: string, to: string, names = existsSync(from) ? readdirSync(from) : []) {
  for (const name of names) {
    if (!/^[\w-]+\.json$/.test(name) || !existsSync(join(from, name)) || existsSync(join(to, name))) continue
    makeFolder(to)
    whileLockedSync(() => renameSync(join(from, name), join(to, name)))
  }
}

/** Returns nothing if the file can't be read. */
function readList<T>(path: string): readonly T[] | undefined {
  try {
    const stored: unknown = JSON.parse(whileLockedSync(() => readFileSync(path, 'utf8')))
    return Array.isArray(stored) && stored.every((item) => item instanceof Object) ? stored : undefined
  } catch {
    return undefined
  }
}
