import { closeSync, fstatSync, mkdirSync, openSync, renameSync, statSync, truncateSync, writeSync } from 'node:fs'
import { dirname } from 'node:path'

const MAX_BYTES = 1_000_000
const OWNER_ONLY = 0o700

/** The latest lines of the program. A full file becomes the older one, so that both stay small. */
export function createLogFile(path: string, maxBytes = MAX_BYTES): { write(line: string): void } {
  let file: number | undefined

  function open() {
    mkdirSync(dirname(path), { recursive: true, mode: OWNER_ONLY })
    return openSync(path, 'a')
  }

  function makeRoom() {
    const size = statSync(path, { throwIfNoEntry: false })?.size ?? 0
    if (size < maxBytes) return // another instance has made room already
    try {
      renameSync(path, `${path}.old`)
    } catch {
      // Another program has one of the files open. The next line tries again, until the file is far too large.
      if (size >= 2 * maxBytes) truncateSync(path)
    }
  }

  function fileWithRoom() {
    file ??= open()
    if (fstatSync(file).size < maxBytes) return file
    closeSync(file)
    file = undefined
    makeRoom()
    return (file = open())
  }

  return {
    /** Written synchronously, because the last lines before a crash matter most. */
    write(line) {
      try {
        writeSync(fileWithRoom(), `${line}\n`)
      } catch {
        // A full disk ends nothing.
      }
    },
  }
}
