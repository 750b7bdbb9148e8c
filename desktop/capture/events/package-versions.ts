/*
 * Remembers the latest version told for each platform package and passes it on to listeners. Ready
 * and updated events go through the same handler; failures and crashes are only logged. Without a
 * package set nothing is listened to, and every version stays unknown.
 */
import { createNews, type Listen } from '../../../shared/news.ts'
import type { PackageSet, PackageSetEvents } from '../../platform/game-platform.ts'

interface LoadedPackage {
  name: string
  version: string
}

/** The versions of the platform's packages, as far as they have loaded. */
export interface PackageVersions {
  packageVersion(name: string): string | undefined
  /** Answers how to end it. */
  onPackageVersion: Listen<LoadedPackage>
}

/** To be called before the packages load. */
export function watchPackageEvents(packages: Pick<PackageSet, 'on'> | undefined): PackageVersions {
  const versions = new Map<string, string>()
  const loaded = createNews<LoadedPackage>((error) =>
    console.warn(`[ow-packages] a listener for package versions failed`, error),
  )

  // Arguments are checked at run time, and an event without a version is dropped. The version is
  // stored before listeners are told, so one that calls packageVersion gets the new one.
  const note = (how: string) => (_: object, name: string, version?: string) => {
    if (typeof name !== 'string' || typeof version !== 'string') return
    versions.set(name, version)
    console.log(`[ow-packages] ${name} ${how} at ${version}`)
    loaded.tell({ name, version })
  }

  function listen<Name extends keyof PackageSetEvents>(
    name: Name,
    listener: (...details: PackageSetEvents[Name]) => void,
  ) {
    // Caught for each event separately, so that one refused subscription doesn't cost the others.
    try {
      packages?.on(name, listener)
    } catch (error) {
      console.warn(`[ow-packages] cannot listen for "${name}"`, error)
    }
  }

  listen('ready', note('ready'))
  listen('updated', note('updated'))
  listen('failed-to-initialize', (_, name) => console.warn(`[ow-packages] ${name} failed to initialize`))
  listen('crashed', (_, canRecover) => console.warn(`[ow-packages] a package crashed (can recover: ${canRecover})`))

  return {
    packageVersion: (name) => versions.get(name),
    onPackageVersion: loaded.listen,
  }
}
