import { mkdirSync, readFileSync, renameSync, statSync } from 'node:fs'
import { dirname } from 'node:path'
import { pathWithEnding } from './name-length.ts'
import { replaceFile } from './replace-file.ts'

/** One JSON file of the host. */
export interface JsonFile<T> {
  /** What the file holds: the empty record while there is no file, the last known one while it cannot be read. */
  readonly current: T
  /** Lays a new record over the old one. False when it could not be kept: file and `current` are then as before. */
  write(next: T): Promise<boolean>
  /** Like `write`, from the record as it stands when its turn comes. Writes to one file queue up. */
  update(change: (now: T) => T): Promise<boolean>
}

export interface JsonFileOptions<T> {
  path: string
  /** Turns whatever the file holds into a valid record; it drops what it does not know and never throws. */
  parse: (stored: unknown) => T
  /** What is written for a record, where that is not the record itself; `parse` takes it back. */
  format?: (record: T) => unknown
  /** The record of a file that is not there. */
  empty: () => T
  /** Hears of every trouble with the file, in words for the log. */
  warn: (message: string, error: unknown, during: 'read' | 'write') => void
  now?: () => number
}

/**
 * Opens a JSON file that no failure may empty. Only a missing file reads as empty. A damaged one is set aside under a
 * name of its own; while a file cannot be read at all, nothing is written over it.
 */
export function createJsonFile<T>(options: JsonFileOptions<T>): JsonFile<T> {
  const { path, parse, format = (record) => record, empty, warn, now = Date.now } = options
  let known: { stamp: string; value: T } | undefined
  let writing: Promise<unknown> = Promise.resolve()

  function stampOnDisk() {
    const stats = statSync(path, { throwIfNoEntry: false })
    return stats ? `${stats.ino}:${stats.size}:${stats.mtimeMs}` : 'missing'
  }

  function setAside(error: unknown) {
    const aside = pathWithEnding(path, `.corrupt-${now()}`)
    renameSync(path, aside)
    warn(`${path} was damaged and is kept as ${aside}`, error, 'read')
  }

  /** Throws while the file is there but cannot be read. */
  function load(): T {
    const stamp = stampOnDisk()
    if (known?.stamp === stamp) return known.value
    let value = empty()
    if (stamp !== 'missing') {
      const text = readFileSync(path, 'utf8').replace(/^\uFEFF/, '') // editors on Windows put that mark in front
      try {
        value = parse(JSON.parse(text))
      } catch (error) {
        setAside(error)
        known = undefined
        return value
      }
    }
    known = { stamp, value }
    return value
  }

  async function replace(next: T) {
    mkdirSync(dirname(path), { recursive: true })
    await replaceFile(path, JSON.stringify(format(next), null, 2))
    known = { stamp: stampOnDisk(), value: next }
  }

  async function update(change: (now: T) => T) {
    const earlier = writing
    const turn = (async () => {
      await earlier
      try {
        await replace(change(load()))
        return true
      } catch (error) {
        warn(`${path} could not be written`, error, 'write')
        return false
      }
    })()
    writing = turn
    return turn
  }

  return {
    get current() {
      try {
        return load()
      } catch (error) {
        warn(`${path} could not be read`, error, 'read')
        return known?.value ?? empty()
      }
    },
    write: (next) => update(() => next),
    update,
  }
}
