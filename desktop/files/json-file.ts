import { mkdirSync, readFileSync, renameSync, statSync } from 'node:fs'
import { dirname } from 'node:path'
import { createQueue } from '../../shared/turns.ts'
import { pathWithEnding } from './name-length.ts'
import { replaceFile } from './replace-file.ts'

/** One JSON file of the host. */
export interface JsonFile<T> {
  /**
   * What the file holds, or is about to: a virus scanner may hold up each write for seconds. The empty record while there
   * is no file, the last known one while it cannot be read.
   */
  readonly current: T
  /** Lays a new record over the old one. False when it could not be kept: file and `current` are then as before. */
  write(next: T): Promise<boolean>
  /**
   * Like `write`, with a function that gets the present record and returns the new one. Changes wait in a queue, and
   * all that wait are written at once. To change nothing, return the record itself. If an earlier write fails, the
   * function is called again with the record as it is without that.
   */
  update(change: Change<T>): Promise<boolean>
}

type Change<T> = (now: T) => T

interface Waiting<T> {
  change: Change<T>
  /** What it makes of the record, for whoever reads that before it is written. */
  made?: { from: T; to: T }
}

const unwritten = new Set<Promise<unknown>>()
/** Ends when no record of any file waits to be written. To be called before the program ends. */
export async function recordsWritten(): Promise<void> {
  while (unwritten.size > 0) await Promise.all(unwritten)
}

export interface JsonFileOptions<T> {
  path: string
  /** Turns whatever the file holds into a valid record; it drops what it does not know and never throws. */
  parse: (stored: unknown) => T
  /** Turns the record into what the file holds, if that isn't the same; `parse` must read it back. */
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
  const queue = createQueue()
  const waiting: Waiting<T>[] = []
  /** The record with all changes that are not on the disk yet. */
  let latest: { record: T } | undefined
  /** The write that will hold all that waits. */
  let writing: Promise<readonly boolean[]> | undefined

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

  const fail = (error: unknown) => warn(`${path} could not be written`, error, 'write')

  function make(each: Waiting<T>) {
    try {
      const from = latest ? latest.record : load()
      each.made = { from, to: each.change(from) }
      latest = { record: each.made.to }
    } catch {
      // Tried again, and told, when its turn comes.
    }
  }

  /** Answers for each change whether it is kept. One that fails costs the others nothing. */
  async function writeTogether(changes: readonly Waiting<T>[]): Promise<readonly boolean[]> {
    try {
      const before = load()
      let next = before
      const areMade = changes.map(({ change, made }) => {
        try {
          next = made?.from === next ? made.to : change(next)
          return true
        } catch (error) {
          fail(error)
          return false
        }
      })
      if (next !== before) await replace(next)
      if (waiting.length === 0) latest = undefined
      return areMade
    } catch (error) {
      fail(error)
      latest = undefined
      waiting.forEach(make)
      return []
    }
  }

  async function update(change: Change<T>) {
    const own: Waiting<T> = { change }
    make(own)
    const place = waiting.push(own) - 1
    const write = (writing ??= queue(() => {
      writing = undefined
      return writeTogether(waiting.splice(0))
    }))
    unwritten.add(write)
    const areKept = await write
    unwritten.delete(write)
    return areKept[place] ?? false
  }

  return {
    get current() {
      try {
        return latest ? latest.record : load()
      } catch (error) {
        warn(`${path} could not be read`, error, 'read')
        return known?.value ?? empty()
      }
    },
    write: (next) => update(() => next),
    update,
  }
}
