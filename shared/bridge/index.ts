import { captions } from './captions.ts'
import type { PageApi } from './define.ts'
import { exportFamily } from './exports.ts'
import { facecam } from './facecam.ts'
import { gameState } from './game-state.ts'
import { hotkeys } from './hotkeys.ts'
import { media } from './media.ts'
import { obs } from './obs.ts'
import { overlays } from './overlays.ts'
import { settings } from './settings.ts'
import { ads, appStatus, capture, diagnostics, telemetry } from './shell.ts'
import { signIn } from './sign-in.ts'
import { cmpAPI, facecamAPI, overlayAPI, wakeWordAPI } from './small-windows.ts'
import { stylePacks } from './style-packs.ts'
import { updater } from './updater.ts'
import { vod } from './vod.ts'
import { windowControls } from './window-controls.ts'

/** Members that stand on the main window's bridge object itself. */
const directMembers = { ...signIn, ...hotkeys, ...gameState }

/** The families of the main window's bridge object. */
export const families = {
  windowControls,
  media,
  captions,
  facecam,
  export: exportFamily,
  obs,
  vod,
  overlays,
  stylePacks,
  capture,
  diagnostics,
  telemetry,
  updater,
  appStatus,
  ads,
  settings,
}

/** Families that a machine without desktop capture does not have at all. */
export const captureFamilies = ['obs', 'vod'] as const

interface BridgeConstants {
  isElectron: true
  isOverwolfRuntime: boolean
  isStagingBuild: boolean
  protocolScheme: 'kestova-desktop'
  /** The host's operating system, such as "win32". */
  platform: string
}

type FamilyApis = { readonly [Name in keyof typeof families]: PageApi<(typeof families)[Name]> }

/** The one object through which the client reaches the machine. */
export type ElectronApi = BridgeConstants &
  PageApi<typeof directMembers> &
  Omit<FamilyApis, (typeof captureFamilies)[number]> &
  Partial<Pick<FamilyApis, (typeof captureFamilies)[number]>>

/** The bridge objects by the name under which a page finds them. */
export const bridgeObjects = {
  electronAPI: { members: directMembers, families },
  cmpAPI: { members: cmpAPI, families: {} },
  facecamAPI: { members: facecamAPI, families: {} },
  overlayAPI: { members: overlayAPI, families: {} },
  wakeWordAPI: { members: wakeWordAPI, families: {} },
}
export type BridgeObjectName = keyof typeof bridgeObjects
