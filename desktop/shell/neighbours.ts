import type {
  AutoClipTriggerView,
  MicrophoneOption,
  VideoEncoderOption,
  VoiceClipStatus,
} from '../../shared/bridge/settings.ts'
import type { ElevationBlock } from '../../shared/bridge/shell.ts'
import type { ForegroundInfo } from '../platform/sidecar-protocol.ts'

/**
 * What the shell uses of the services around it, in the order in which they start. A service is absent until its start
 * has worked, and for the rest of the run when the start failed; every use of it is then skipped.
 */
export interface Neighbours {
  autoClips?: AutoClipTriggers | undefined
  clipFailures?: ClipFailures | undefined
  sessionWatcher?: SessionWatcher | undefined
  captureActions?: CaptureActions | undefined
  captureBanners?: CaptureBanners | undefined
  snipOverlay?: { close(): void } | undefined
  discord?: DiscordPresence | undefined
  nowPlaying?: NowPlaying | undefined
  achievements?: { sessionAvailable(): void; recordClip(): void } | undefined
  packageWatchdog?: { stop(): void } | undefined
  ads?: Ads | undefined
  gameEvents?: { stop(): void } | undefined
  recorder?: Recorder | undefined
  overlay?: Overlay | undefined
  library?: { stop(): void } | undefined
  /** The programs that read, cut and render clips. */
  mediaJobs?: { killAll(): void } | undefined
  manifests?: { flush(): Promise<void> } | undefined
  speech?: { isRunning(): boolean; stopAll(): void } | undefined
  voiceClip?: VoiceClip | undefined
  facecam?: Facecam | undefined
  sidecar?: CaptureSidecar | undefined
  padMonitor?: Stoppable | undefined
  obs?: { stop(): void } | undefined
  vods?: { noteGameChanged(): void; isJournaling(): boolean; stop(): void } | undefined
  hotkeys?:
    | { setInGame(inGame: boolean): void; labelsOf(action: 'capture'): { hotkey: string }; stop(): void }
    | undefined
  gameMonitor?: { heldGameWindow(): HeldGame | undefined; stop(): void } | undefined
  updater?: { reevaluate(): void } | undefined
}

export interface Stoppable {
  stop(): void
  /** Ends once the program behind it has gone. */
  stopAndWait(): Promise<void>
}

/** What is known of the window that the player looks at. */
export type ForegroundWindow = Pick<ForegroundInfo, 'processName' | 'title' | 'isGame'> & Partial<ForegroundInfo>

/** Where a window is: the screen it stands on, and that screen's corner. */
export type WindowOrigin = Partial<
  Pick<
    ForegroundInfo,
    'windowMonitorDevice' | 'windowMonitorLeft' | 'windowMonitorTop' | 'monitorDevice' | 'monitorLeft' | 'monitorTop'
  >
>

export interface CaptureSidecar extends Stoppable {
  isAvailable(): boolean
  foreground(): Promise<ForegroundWindow>
  gameWindow(process: GameProcess): Promise<{ found: boolean } & WindowOrigin>
  /** Undefined when it cannot tell. */
  windowAlive(window: { executable: string }): Promise<boolean | undefined>
}

export interface GameProcess {
  executable?: string
  pid?: number
  /** The platform could not draw into this game. */
  injectionBlocked: boolean
  /** The platform draws over this game from a process of its own. */
  oopo: boolean
}

export interface Overlay {
  isGameDetected(): boolean
  isGameInjected(): boolean
  getActiveGameProcess(): GameProcess | undefined
  getActiveGameName(): string | undefined
  getActiveGamePath(): string | undefined
  isElevationBlocked(): boolean
  getElevationBlockedGame(): ElevationBlock['game']
  stop(): void
}

/** What the recorder needs to know of a window to capture it. */
export type CaptureWindow = Pick<
  ForegroundWindow,
  | 'processName'
  | 'title'
  | 'fullscreen'
  | 'clientWidth'
  | 'clientHeight'
  | 'monitorDevice'
  | 'monitorLeft'
  | 'monitorTop'
>

export interface Recorder {
  isBufferArmed(): boolean
  arm(window: CaptureWindow | undefined, game: GameProcess | undefined): void
  disarm(): void
  rearmCaptureSource(
    window: CaptureWindow | undefined,
    game: GameProcess | undefined,
    options?: { gameChanged?: boolean },
  ): void
  noteGameIdentified(window: CaptureWindow | undefined, game: GameProcess | undefined): void
  armedWindowExecutable(): string | undefined
  armedCaptureMode(): { executable: string; fullscreen: boolean } | undefined
  listMicrophones(): Promise<readonly MicrophoneOption[]> | readonly MicrophoneOption[]
  listVideoEncoders(): Promise<readonly VideoEncoderOption[]> | readonly VideoEncoderOption[]
  reapplyMicrophone(): void
  stop(): void
  /** Ends once the recorder has let go of its files and programs. */
  shutdown(): Promise<void>
}

export interface HeldGame {
  processName: string
  title: string
  processPath?: string
}

export interface SessionWatcher {
  entered(game: { pid?: number }): void
  playing(game: { pid?: number }): void
  left(): void
}

export interface CaptureActions {
  /** The name of the game that the buffer is armed for, once it is known. */
  armedGameName(): Promise<string | undefined>
  /** A clip or a screenshot is being taken or saved. */
  isBusy(): boolean
}

export interface CaptureBanners {
  /** Reminds the player of the capture keys. */
  showHotkeyHint(): void
  close(): void
}

export interface AutoClipTriggers {
  /** Asks which games' events are paused at the moment. */
  refreshStatus(): Promise<void>
  view(): AutoClipTriggerView
  /** The new stored map, or nothing when the choice is not valid. */
  withTriggers(
    stored: Readonly<Record<string, string[]>>,
    gameId: unknown,
    triggers: unknown,
  ): Record<string, string[]> | undefined
  withKillCount(
    stored: Readonly<Record<string, number>>,
    gameId: unknown,
    count: unknown,
  ): Record<string, number> | undefined
}

export interface ClipFailures {
  unsentCount(): number
  send(note?: string): Promise<{ ok: boolean; message?: string }>
  dismiss(): void
  /** The page listens for the prompt from now on. */
  promptListenerAttached(): void
  maybePrompt(gameDetected: boolean): void
}

export interface NowPlaying {
  setSession(session: { game: string | undefined; exePath?: string; fromWindow?: boolean } | null): void
  refresh(): void
  forget(): void
  stop(): void
}

export interface DiscordPresence {
  /** Null once nothing is played; a game may have no name yet. */
  setSession(session: { game?: string | undefined } | null): void
  refresh(): void
  stop(): void
}

export interface Ads {
  openPrivacySettings(): Promise<void>
  clearUserEmail(): void
}

export interface Facecam {
  /** Starts, changes or ends the camera's capture, as the settings now ask. */
  refresh(): void
  capturingCamera(): string
  cameraAccess(): { state: 'granted' | 'undetermined' | 'denied' | 'unknown'; canPrompt: boolean }
  ensureCameraAccess(): Promise<'granted' | 'denied' | 'unknown'>
  openCameraPrivacySettings(): Promise<boolean>
  importBorder(path: string): Promise<{ ok: boolean; problem?: string; file?: string }>
  borderPreview(file: string): Promise<string | null>
  stop(): void
}

export interface VoiceClip {
  refresh(): void
  status(): VoiceClipStatus
  stop(): void
}
