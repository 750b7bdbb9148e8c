// Installs and builds what has changed, but never under a Kestova that runs. Uses Node alone until packages are there.
import { buildClient, buildPrograms, idOf, inTurn } from './build.mjs'
import { makeWay } from './earlier-starts.mjs'
import {
  arePackagesInstalled,
  arePackagesReady,
  checkRights,
  checkRoom,
  installPackages,
  isServerReached,
} from './packages.mjs'

/** Returns false if a running Kestova still needs the packages that are there. */
export async function updatePackages(options) {
  checkRights()
  if (arePackagesReady(options)) return true
  checkRoom()
  return inTurn('packages', async () => {
    if (arePackagesReady(options)) return true // by the start that this one has waited for
    const isOnline = !arePackagesInstalled(options) && isServerReached() // another version of Node needs no network
    if (!(await makeWay())) return false
    await installPackages({ ...options, isOnline })
    return true
  })
}

const beforeBuild = () => makeWay({ isForBuild: true })

/** Returns false if there is nothing good to start, or if an earlier version goes on running. */
export const update = async () =>
  (await updatePackages()) &&
  (await buildPrograms({ before: beforeBuild })) &&
  (await buildClient({ before: beforeBuild })) &&
  makeWay({ build: idOf() })
