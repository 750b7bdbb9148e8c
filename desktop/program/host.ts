import type { ListeningModels } from '../media/listening/listening-models.ts'
import type { DesktopRuntime } from '../runtime/runtime.ts'
import type { SettingsStore } from '../shell/settings/settings-store.ts'
import type { AccountPresence } from '../shell/sign-in/account-presence.ts'
import type { TokenStore } from '../shell/sign-in/token-store.ts'
import type { BuildFlags } from '../shell/start/build-flags.ts'
import type { HostConfiguration } from '../shell/start/configuration.ts'
import type { CaptureActionRelay } from '../shell/telemetry/capture-action-relay.ts'
import type { SystemTexts } from '../texts/system-texts.ts'
import type { MainWindow } from '../shell/window/main-window.ts'

/**
 * What all parts of the program are given, before those that they use. Each part in this folder returns its services,
 * and beside them `on…` for what it tells the parts after it, `handlers` for what pages ask, `start`, and `stops` for
 * the program's end; see `shutdown.ts`.
 */
export interface Host {
  runtime: DesktopRuntime
  configuration: HostConfiguration
  flags: BuildFlags
  /** The folder that holds the program's sources and its built client. */
  project: string
  settings: SettingsStore
  /** In the player's language. */
  texts: () => SystemTexts
  tokens: TokenStore
  account: AccountPresence
  mainWindow: MainWindow
  captureActions: CaptureActionRelay
  listeningModels: ListeningModels
  isQuitting: () => boolean
}
