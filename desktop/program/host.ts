import type { DesktopRuntime } from '../runtime/runtime.ts'
import type { AccountPresence } from '../shell/account-presence.ts'
import type { BuildFlags } from '../shell/build-flags.ts'
import type { CaptureActionRelay } from '../shell/capture-action-relay.ts'
import type { CaptureLock } from '../shell/capture-lock.ts'
import type { HostConfiguration } from '../shell/configuration.ts'
import type { GameWatch } from '../shell/game-watch.ts'
import type { MainWindow } from '../shell/main-window.ts'
import type { Neighbours } from '../shell/neighbours.ts'
import type { SettingsStore } from '../shell/settings-store.ts'
import type { TokenStore } from '../shell/token-store.ts'

/** What the parts of the program share: the desktop, the player's choices and the state that many look at. */
export interface Host {
  runtime: DesktopRuntime
  configuration: HostConfiguration
  flags: BuildFlags
  /** The folder that holds the program's sources and its built client. */
  project: string
  settings: SettingsStore
  tokens: TokenStore
  account: AccountPresence
  mainWindow: MainWindow
  captureActions: CaptureActionRelay
  captureLock: CaptureLock
  gameWatch: GameWatch
  /** Each part puts its services here once they have started. */
  neighbours: Neighbours
}
