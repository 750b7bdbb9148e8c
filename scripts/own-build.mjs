// Gives each start a build of its own, so that a running Kestova goes on as it is while another one is built.
import { copyFileSync, linkSync, mkdirSync, readdirSync, rmSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { inTurn, newestBuild } from './build.mjs'
import { isAlive } from './earlier-starts.mjs'

/** Each start that runs has a folder here, named after its process. */
const ownBuilds = join(newestBuild, 'running')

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

/** Deletes this start's build, and those of starts that were killed. */
function deleteEnded() {
  for (const pid of readdirSync(ownBuilds)) {
    const folder = join(ownBuilds, pid)
    try {
      const isRunning = pid !== `${process.pid}` && isAlive(Number(pid), statSync(folder).mtimeMs)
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
    process.once('exit', deleteEnded)
    return own
  } catch (error) {
    console.warn(`Builds will change this Kestova while it runs: ${error.message}`) // the disk may be full
    rmSync(own, { recursive: true, force: true })
    return newestBuild
  }
}
