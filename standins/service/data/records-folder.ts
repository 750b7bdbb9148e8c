import { copyFileSync, existsSync, readFileSync, renameSync } from 'node:fs'
import { join } from 'node:path'
import { parseJson } from '../../../shared/parse-json.ts'
import { writeWhole, type Table } from './table.ts'

/** Earlier services set aside all records that have another version than theirs, so this one stays as it is. */
const RECORDS_VERSION = '7'

/** Carries the players' records through changes of the service, forward and back. */
export interface RecordsFolder {
  /** Adds to a table what an earlier service has set aside of it, and samples that are new. */
  complete<Row>(table: Table<Row>, about: { name: string; idOf: (row: Row) => string; samples: readonly Row[] }): void
  /** Notes that all tables are complete, and written. */
  settle(): void
}

export function openRecordsFolder(folder: string): RecordsFolder {
  const marker = join(folder, 'records-version')
  const aside = join(folder, `records-${RECORDS_VERSION}`)
  const samplesFile = join(folder, 'known-samples') // no .json, as those are set aside
  const version = existsSync(marker) ? readFileSync(marker, 'utf8') : undefined
  const hadSamples = version === RECORDS_VERSION || existsSync(aside)
  const given = new Map(readList<[string, readonly string[]]>(samplesFile))
  let hasNews = version !== RECORDS_VERSION || existsSync(aside)

  /** Of samples that were changed in both services, the earlier one's stay aside. */
  function keepCopy(name: string) {
    const [path, copy] = [join(folder, `${name}.json`), join(aside, `${name}.since.json`)]
    if (existsSync(path) && !existsSync(copy)) copyFileSync(path, copy)
  }

  return {
    complete(table, { name, idOf, samples }) {
      const ids = samples.map(idOf)
      const known = new Set(given.get(name) ?? (hadSamples ? ids : []))
      const before = readList<Parameters<typeof idOf>[0]>(join(aside, `${name}.json`))
      if (before.length > 0) {
        keepCopy(name)
        const madeSince = table.filter((row) => !known.has(idOf(row)))
        table.reset([...madeSince, ...before])
      }
      // One that was there once has been removed by a player.
      for (const sample of samples) if (!known.has(idOf(sample)) && !table.get(idOf(sample))) table.put(sample)
      if (given.has(name) && ids.every((id) => known.has(id))) return
      given.set(name, [...new Set([...known, ...ids])])
      hasNews = true
    },
    settle() {
      if (!hasNews) return
      writeWhole(samplesFile, JSON.stringify([...given]))
      if (existsSync(aside)) renameSync(aside, `${aside}-until-${Date.now()}`)
      writeWhole(marker, RECORDS_VERSION)
      hasNews = false
    },
  }
}

/** Empty where there is none that can be read. */
function readList<T>(path: string): readonly T[] {
  const stored = existsSync(path) ? parseJson(readFileSync(path, 'utf8')) : undefined
  return Array.isArray(stored) ? stored : []
}
