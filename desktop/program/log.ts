import { release, version } from 'node:os'
import { join } from 'node:path'
import { captureConsole, lineOf } from '../capture/diagnostics/log-ring.ts'
import { showLastWords } from '../runtime/asking/last-words.ts'
import { userDataFolder } from '../runtime/folders.ts'
import { createLogFile } from '../shell/start/log-file.ts'
import { messageOf } from '../../shared/message-of.ts'

/** Most players start the program without a terminal, so all that it says there is kept in a file, too. */

const MAX_LINE = 4000
const path = join(userDataFolder(), 'kestova.log')
const file = createLogFile(path)

captureConsole({
  push: (level, details) => file.write(`${new Date().toISOString()} ${level} ${lineOf(details, MAX_LINE)}`),
})
file.write(`\n${new Date().toISOString()} start on ${version()} ${release()} with Node ${process.versions.node}`)

/** Says what ends the program, also to players who see no terminal. */
export async function reportEnd(what: string, error: unknown): Promise<void> {
  console.error(`${what}: ${messageOf(error)}`)
  if (process.env['KESTOVA_QA'] !== '1') await showLastWords(`${what}: ${messageOf(error)}\n\nThe log: ${path}`)
}

/** Handles unexpected errors until the program runs. After that, they are only logged; see the end of `start.ts`. */
export async function endStart(error: unknown): Promise<never> {
  console.error(error)
  await reportEnd('Kestova cannot start', error)
  process.exit(1)
}
process.once('uncaughtException', endStart)
