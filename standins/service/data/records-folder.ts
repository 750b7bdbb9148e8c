import { copyFileSync, existsSync, readFileSync, renameSync } from 'node:fs'
import { join } from 'node:path'
import { parseJson } from '../../../shared/parse-json.ts'
import { writeWhole, type Table } from './table.ts'

/** Never change this number. Earlier versions of the service move all records with another number out of the way. */
const RECORDS_VERSION = '7'

/** Keeps the players' records when an older or newer version of the service takes over the folder. */
export interface RecordsFolder {
  /** Adds new samples to a table, and the records that an earlier version of the service has moved out of the way. */
  complete<Row>(table: Table<Row>, about: { name: string; idOf: (row: Row) => string; samples: readonly Row[] }): void
  /** Call this once all tables are complete and written. */
  settle(): void
}

export function openRecordsFolder(folder: string): RecordsFolder {
  const marker = join(folder, 'records-version')
  const aside = join(folder, `records-${RECORDS_VERSION}`)
  const samplesFile = join(folder, 'known-samples') // no .json, as earlier versions move such files out of the way
  const version = existsSync(marker) ? readFileSync(marker, 'utf8') : undefined
  const hadSamples = version === RECORDS_VERSION || existsSync(aside)
  const given = new Map(readList<[string, readonly string[]]>(samplesFile))
  let hasNews = version !== RECORDS_VERSION || existsSync(aside)

  /** Keeps a copy of the present file: of samples that both versions have changed, only one can stay in the table. */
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
      // Only adds samples that are new here. One that is known but missing was removed by a player.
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

/** Returns an empty list if the file is missing or can't be read. */
function readList<T>(path: string): readonly T[] {
  const stored = existsSync(path) ? parseJson(readFileSync(path, 'utf8')) : undefined
  return Array.isArray(stored) ? stored : []
}
