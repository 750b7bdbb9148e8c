import { createWriteStream, mkdirSync, openSync } from 'node:fs'
import { join } from 'node:path'

export interface LogFile {
  writeLine(text: string): void
  /** With a last line. */
  close(text?: string): void
  readonly directory: string
}

/** Opens a new file for one run's diagnostics. Undefined when that fails; what cannot be written is lost. */
export function openLogFile(
  userData: string,
  folder: string,
  prefix: string,
  extension = 'ndjson',
): LogFile | undefined {
  const directory = join(userData, folder)
  const stamp = new Date().toISOString().replaceAll(/[:.]/g, '-')
  try {
    mkdirSync(directory, { recursive: true })
    const path = join(directory, `${prefix}-${stamp}.${extension}`)
    const file = createWriteStream(path, { fd: openSync(path, 'a') })
    file.on('error', (error) => console.warn(`[gep] ${prefix} write failed`, error))
    return {
      directory,
      writeLine: (text) => void (file.writable && file.write(`${text}\n`)),
      close: (text) => void (text === undefined ? file.end() : file.end(`${text}\n`)),
    }
  } catch (error) {
    console.warn(`[gep] ${prefix} could not be opened`, error)
    return undefined
  }
}

export const isSwitchedOn = (name: string) => process.env[name] === '1'

/** When a line was written, by the calendar and by a clock that never jumps. */
export const lineTimes = () => ({ at: Date.now(), monoMs: performance.now() })
