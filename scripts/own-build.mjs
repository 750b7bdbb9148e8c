// Gives each start a build of its own, so that a running Kestova goes on as it is while another one is built.
import { copyFileSync, existsSync, linkSync, mkdirSync, readdirSync, rmSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { inTurn, newestBuild } from './build.mjs'
import { isAlive } from './earlier-starts.mjs'

/** Each start that runs has a folder here, named after its process. */
const ownBuilds = join(newestBuild, 'running')
/** The programs of a start that was killed have ended by then. */
const LAST_PROGRAMS_MS = 60_000
/** When a machine starts, its clock may be wrong by hours, for example after Windows has run on it. */
const CLOCK_ERROR_MS = 24 * 3_600_000

/** Builds delete the old files and never write into them, so links keep what was there. They take no room. */
function linkAll(from, to) {
  mkdirSync(to, { recursive: true })
  for (const entry of readdirSync(from, { withFileTypes: true })) {
    const [source, target] = [join(from, entry.name), join(to, entry.name)]
    if (entry.isDirectory()) linkAll(source, target)
    else {
      try {
        linkSync(source, target)
      } catch {
        copyFileSync(source, target) // not every disk has links
      }
    }
  }
}

/** Deletes the builds of starts that were killed, and that of this one at its end. */
function deleteEnded({ isOwnEnded = false } = {}) {
  if (!existsSync(ownBuilds)) return // somebody has deleted all builds
  for (const pid of readdirSync(ownBuilds)) {
    const folder = join(ownBuilds, pid)
    try {
      const takenMs = statSync(folder).mtimeMs + CLOCK_ERROR_MS
      const isRunning = pid === `${process.pid}` ? !isOwnEnded : isAlive(Number(pid), takenMs)
      if (!isRunning) rmSync(folder, { recursive: true })
    } catch {
      // Another start deletes it, or a virus scanner holds one of its files until the next start ends.
    }
  }
}

/** Returns the folder of a build that stays as it is until this process ends. */
export async function takeOwnBuild() {
  const own = join(ownBuilds, `${process.pid}`)
  try {
    rmSync(own, { recursive: true, force: true }) // of an earlier process with this number
    for (const part of ['program', 'client'])
      await inTurn(part, () => linkAll(join(newestBuild, part), join(own, part)))
    setTimeout(deleteEnded, LAST_PROGRAMS_MS).unref() // many starts never reach their end: the machine is switched off
    process.once('exit', () => deleteEnded({ isOwnEnded: true }))
    return own
  } catch (error) {
    console.warn(`Builds will change this Kestova while it runs: ${error.message}`) // the disk may be full
    deleteEnded({ isOwnEnded: true })
    return newestBuild
  }
}
