/*
 * Reads the last 64 KiB of the package manager's log, cuts it down to the entries of the latest
 * start, and counts the package files in the folder beside the logs. readPackageManagerState runs
 * both reads side by side and leaves out whatever could not be told, so it still resolves when the
 * log or the folder is missing. readRun works on text alone and touches no file.
 */
import { open, readdir } from 'node:fs/promises'
import { dirname, join } from 'node:path'

const LOG_FILE = 'owpm.log'
const MAX_READ_BYTES = 65_536
const MAX_NOTABLE = 20
const MAX_LINE_LENGTH = 300
const ALWAYS_NOTABLE = 3
const PACKAGE_ENDING = '.owepk'
const PACKAGE_COUNT = 3

const ENTRY = /^\d{4}(?:-\d{2}){5} - \[([A-Z]+)\] (.*)$/
const START = /\] initializing v\S+$/
const TELLING = /disabled|crash|relaunch|timeout|stopped|cannot start|fail|error|validation/i
const DISABLED = /\b(owepm disabled|owepm remotely disabled|disabled via app config|disabled via global config)\b/i

interface LogEntry {
  level: string
  message: string
  line: string
}

/** What the package manager's own log tells of its last start. */
export interface PackageManagerRun {
  /** The lines that may explain why packages are missing. */
  notable: readonly string[]
  /** What it said when it was switched off for this run. */
  disabled?: string
}

export interface PackageManagerState {
  run?: PackageManagerRun
  /** Undefined when it cannot be told. */
  packagesDownloaded?: boolean
}

export function readRun(log: string): PackageManagerRun {
  const entries: LogEntry[] = []
  for (const line of log.split(/\r?\n/)) {
    const [, level, message] = ENTRY.exec(line) ?? []
    const before = entries.at(-1)
    if (level !== undefined && message !== undefined) entries.push({ level, message, line })
    else if (before && line.trim() !== '') {
      before.message += ` ${line.trim()}`
      before.line += ` ${line.trim()}`
    }
  }
  const start = entries.findLastIndex(({ line }) => START.test(line))
  // findLastIndex gives -1 when no start line lies within the text read; the whole text then
  // counts as the run.
  const run = entries.slice(Math.max(start, 0)).filter(({ message }) => !message.startsWith('*****'))
  const notable = run.filter(
    ({ level, message }, index) =>
      level === 'WARN' || level === 'ERROR' || TELLING.test(message) || index >= run.length - ALWAYS_NOTABLE,
  )
  const disabled = run.find(({ message }) => DISABLED.test(message))?.message
  return {
    notable: notable.slice(-MAX_NOTABLE).map(({ line }) => line.slice(0, MAX_LINE_LENGTH)),
    ...(disabled !== undefined && { disabled }),
  }
}

async function readEnd(path: string): Promise<string> {
  const file = await open(path)
  try {
    const { size } = await file.stat()
    const length = Math.min(size, MAX_READ_BYTES)
    // The position counts from the start of the file: at 100,000 bytes the read begins at 34,464.
    const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, size - length)
    return buffer.toString('utf8', 0, bytesRead)
  } finally {
    await file.close()
  }
}

async function arePackagesDownloaded(folder: string): Promise<boolean | undefined> {
  try {
    return (await readdir(folder)).filter((name) => name.endsWith(PACKAGE_ENDING)).length >= PACKAGE_COUNT
  } catch (error) {
    // Only a missing folder proves that nothing was downloaded; another error leaves the answer
    // open.
    return (error as NodeJS.ErrnoException).code === 'ENOENT' ? false : undefined
  }
}

export async function readPackageManagerState(logsFolder: string): Promise<PackageManagerState> {
  const [run, packagesDownloaded] = await Promise.all([
    readEnd(join(logsFolder, LOG_FILE)).then(readRun, () => undefined),
    arePackagesDownloaded(join(dirname(logsFolder), 'packages')),
  ])
  return { ...(run && { run }), ...(packagesDownloaded !== undefined && { packagesDownloaded }) }
}
