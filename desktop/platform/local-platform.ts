/*
 * Puts together recorder, overlay and game events behind the interface of the game platform. One
 * watcher of game launches feeds both the game events and the overlay, and it starts only with
 * `load`. Each package is created at once but stays undefined to callers until `load` has marked
 * it as ready, so listeners can be added first.
 */
import { EventEmitter } from 'node:events'
import { join } from 'node:path'
import type { Windows } from '../runtime/runtime.ts'
import type { DesktopWindows } from '../runtime/windows/desktop.ts'
import type { GamePlatform, PackageSetEvents } from './game-platform.ts'
import { watchGameLaunches } from './game-launches.ts'
import { createLocalGameEvents } from './local-game-events.ts'
import { createLocalOverlay } from './local-overlay.ts'
import { createLocalRecorder, type RecordingMeans } from './recorder/local-recorder.ts'

interface LocalPlatformOptions {
  version: string
  userData: string
  /** The best first. */
  findMediaTools: () => readonly string[]
  desktop: DesktopWindows
  windows: Pick<Windows, 'open' | 'displays'>
  onRecording?: ((means: RecordingMeans) => void) | undefined
}

export interface LocalPlatform extends GamePlatform {
  /** Makes the packages available, one after another. To be called after all listeners have been added. */
  load(): void
  close(): Promise<void>
}

/** What stands for the game platform on a machine without it: recorder, overlay and game events of our own. */
export function createLocalPlatform({
  version,
  userData,
  findMediaTools,
  desktop,
  windows,
  onRecording,
}: LocalPlatformOptions): LocalPlatform {
  const events = new EventEmitter<PackageSetEvents>()
  const games = watchGameLaunches({ desktop })
  // The order of the keys matters: it is the order of loading, and game events hear of a game's
  // end before the overlay does. Whether there is a recorder is decided here once, so a media tool
  // found later doesn't bring one.
  const packages = {
    gep: createLocalGameEvents({ games }),
    overlay: createLocalOverlay({ games, desktop, findMediaTools, windows }),
    recorder:
      findMediaTools().length > 0
        ? createLocalRecorder({
            findTools: findMediaTools,
            desktop,
            bufferFolder: join(userData, 'platform', 'replay'),
            onRecording,
          })
        : undefined,
  }
  const ready = new Set<string>()
  const whenReady = <Name extends keyof typeof packages>(name: Name) => (ready.has(name) ? packages[name] : undefined)

  function load() {
    games.start()
    for (const [name, loaded] of Object.entries(packages)) {
      // `relaunch` comes through here again. Ready packages are skipped, while a missing recorder
      // is reported as failed each time.
      if (ready.has(name)) continue
      events.emit('loading', {}, name)
      if (!loaded) {
        events.emit('failed-to-initialize', {}, name)
        continue
      }
      // Marked before the event, so that a listener to `ready` can already use the package.
      ready.add(name)
      events.emit('ready', {}, name, version)
    }
  }

  return {
    packages: {
      // Getters, because a plain property would keep the undefined from before loading.
      get gep() {
        return whenReady('gep')
      },
      get overlay() {
        return whenReady('overlay')
      },
      get recorder() {
        return whenReady('recorder')
      },
      on: (name, listener) => (events as EventEmitter).on(name, listener),
      removeListener: (name, listener) => (events as EventEmitter).removeListener(name, listener),
      logsFolderPath: join(userData, 'platform', 'logs'),
      relaunch: async () => load(),
    },
    // No ads are shown here, so there is nothing to consent to and nobody to hand an address to.
    ads: {
      isCMPRequired: async () => false,
      openAdPrivacySettingsWindow: async () => {},
      generateUserEmailHashes: () => undefined,
      setUserEmailHashes() {},
    },
    load,
    // Uses the packages themselves and not the getters, so those that were never loaded are
    // stopped too.
    async close() {
      games.stop()
      packages.gep.stop()
      packages.overlay.stop()
      await packages.recorder?.close()
    },
  }
}
