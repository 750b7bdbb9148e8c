import type { PackageSet, PackageSetEvents } from '../../platform/game-platform.ts'
import type { Unsubscribe } from '../../runtime/runtime.ts'

/** Listens to the package manager. One that knows no such event is skipped. */
export function subscribe<Name extends keyof PackageSetEvents>(
  packages: PackageSet,
  name: Name,
  listener: (...details: PackageSetEvents[Name]) => void,
): Unsubscribe {
  try {
    packages.on(name, listener)
  } catch {
    return () => {}
  }
  return () => void packages.removeListener(name, listener)
}
