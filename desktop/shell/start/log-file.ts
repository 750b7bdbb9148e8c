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
    if (size < maxBytes) return // another start of the program has made some
    try {
      renameSync(path, `${path}.old`)
    } catch {
      // Another program reads one of them: a later line tries again, but not for ever.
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
    /** At once: the last lines before an end say the most. */
    write(line) {
      try {
        writeSync(fileWithRoom(), `${line}\n`)
      } catch {
        // A full disk ends nothing.
      }
    },
  }
}
