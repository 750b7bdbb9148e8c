/**
 * The game platform's packages as the host calls them. On a player's Windows machine the platform brings them; everywhere
 * else the packages of this folder stand behind the same interfaces.
 */
export interface GamePlatform {
  readonly packages: PackageSet
  readonly ads: PlatformAds
}

/** The part of an event emitter that the host uses. Node's own EventEmitter fits. */
interface PackageEvents<Events extends Record<keyof Events, unknown[]>> {
  on<Name extends keyof Events & string>(name: Name, listener: (...details: Events[Name]) => void): unknown
  removeListener<Name extends keyof Events & string>(name: Name, listener: (...details: Events[Name]) => void): unknown
}

/** What the platform hands to listeners first; it carries nothing that the host reads. */
type PlatformEvent = object

export interface PackageSetEvents {
  loading: [event: PlatformEvent, name: string]
  ready: [event: PlatformEvent, name: string, version?: string]
  updated: [event: PlatformEvent, name: string, version?: string]
  'failed-to-initialize': [event: PlatformEvent, name: string]
  crashed: [event: PlatformEvent, canRecover: boolean]
}

/** The package manager. A package is there from its "ready" event on. */
export interface PackageSet extends PackageEvents<PackageSetEvents> {
  readonly gep?: GameEventPackage | undefined
  readonly overlay?: OverlayPackage | undefined
  readonly recorder?: RecorderPackage | undefined
  /** The folder of the package manager's own log "owpm.log". */
  readonly logsFolderPath: string
  relaunch(): Promise<void>
}

export interface PlatformAds {
  /** Whether the law asks for the player's consent to ads here. */
  isCMPRequired(): Promise<boolean>
  openAdPrivacySettingsWindow(options?: { tab?: string; parent?: unknown; modal?: boolean }): Promise<void>
  generateUserEmailHashes(email: string): unknown
  /** Without hashes, the ones set before are cleared. */
  setUserEmailHashes(hashes?: unknown): void
}

// --- Game events ---

export interface GameEventEvents {
  'game-detected': [event: { enable(): void }, gameId: number, name?: string]
  'game-exit': [event: PlatformEvent, gameId: number]
  'elevated-privileges-required': [event: PlatformEvent, gameId: number]
  error: [event: PlatformEvent, gameId: number, error: unknown]
  'new-info-update': [event: PlatformEvent, gameId: number, payload: unknown]
  'new-game-event': [event: PlatformEvent, gameId: number, payload: unknown]
}

export interface GameEventPackage extends PackageEvents<GameEventEvents> {
  emit(name: string, ...details: unknown[]): boolean
  getSupportedGames(): Promise<readonly { id: number; name: string }[]>
  getFeatures(gameId: number): Promise<readonly string[]>
  setRequiredFeatures(gameId: number, features: readonly string[]): Promise<unknown>
  getInfo?(gameId: number): Promise<unknown>
}

// --- Overlay ---

export interface OverlayGameInfo {
  name?: string | undefined
  id?: number | undefined
  classId?: number | undefined
  /** "Launcher" for launchers. */
  type?: string | undefined
  /** False when the overlay cannot run in this game. */
  supported?: boolean | undefined
  processInfo?: { pid?: number | undefined; fullPath?: string | undefined } | undefined
  flags?: { OOPO?: boolean | undefined } | undefined
}

export interface OverlayEvents {
  'game-launched': [event: { inject(): void; dismiss(): void }, game: OverlayGameInfo]
  'game-injected': [game: OverlayGameInfo]
  'game-exit': [game: OverlayGameInfo, wasInjected: boolean]
  'game-injection-error': [game: OverlayGameInfo, error: unknown]
}

export interface OverlayWindowOptions {
  name: string
  width: number
  height: number
  x: number
  y: number
  show?: boolean
  transparent?: boolean
  frame?: boolean
  resizable?: boolean
  skipTaskbar?: boolean
  focusable?: boolean
  backgroundColor?: string
  passthrough?: 'noPassThrough' | 'passThrough'
  zOrder?: 'default' | 'topMost'
  webPreferences?: Readonly<Record<string, unknown>>
}

/** A window inside the running game. */
export interface OverlayWindow {
  loadFile(page: string, options?: { query?: Readonly<Record<string, string>> }): Promise<void>
  show(): void
  close(): void
  on(name: 'closed', listener: () => void): unknown
}

export interface OverlayPackage extends PackageEvents<OverlayEvents> {
  registerGames(filter: { all: true }): void
  createWindow(options: OverlayWindowOptions): Promise<{ window: OverlayWindow }>
  getActiveGameInfo():
    | { gameInfo?: OverlayGameInfo; gameWindowInfo?: { size?: { width?: number; height?: number } } }
    | undefined
  /** Writes the game's frame to a file. */
  takeScreenshot?(path: string, format: 'jpg'): Promise<unknown>
}

// --- Recorder ---

export interface RecorderMonitor {
  id: string
  altId: string
  primary: boolean
  rect: { left: number; top: number; width: number; height: number }
}

export interface AudioDevice {
  id: string
  name: string
  isDefault: boolean
}

export interface RecorderInformation {
  monitors: readonly RecorderMonitor[]
  audio: { inputDevices: readonly AudioDevice[]; outputDevices: readonly AudioDevice[] }
  video: {
    encoders: readonly { type: string; name?: string }[]
    adapters: readonly { name: string; driver?: string }[]
  }
}

/** Where a sound goes. In a track mask 1 is track 1, 2 is track 2, 4 is track 3; masks add up. */
export interface AudioTrackOptions {
  tracks?: number
  /** 1 leaves the sound as it is. */
  volume?: number
  separateAudioTracks?: boolean
}

export interface SettingsBuilderOptions {
  /** The system's sound and the default microphone; true when not given. */
  includeDefaultAudioSources?: boolean
  separateAudioTracks?: boolean
  videoEncoder?: string
}

/** Collects what a recording shows and hears. Each `add…` throws when the package refuses the source. */
export interface SettingsBuilder {
  addGameSource(source: { gameProcess: number | string }): SettingsBuilder
  addWindowSource(source: {
    executable: string
    windowTitle?: string | undefined
    clientArea?: boolean
  }): SettingsBuilder
  addScreenSource(source: { monitorId: string }): SettingsBuilder
  addAudioCapture(device: { id: string; name: string }, options?: AudioTrackOptions): SettingsBuilder
  /** Missing in old versions of the package. */
  addAudioDefaultCapture?(kind: 'input' | 'output', options?: AudioTrackOptions): SettingsBuilder
  build(): CaptureSettings
}

export interface AudioSource extends AudioTrackOptions {
  id: string
  name: string
}

/** The built settings; the host still changes numbers in them before it starts the buffer. */
export interface CaptureSettings {
  videoSettings: {
    fps: number
    baseWidth?: number
    baseHeight?: number
    outputWidth?: number
    outputHeight?: number
    /** For a picture that changes its size while it is recorded. */
    maxHeight?: number
  }
  /** Beside `type`, what the encoder family knows: preset, multipass, target_usage and others. */
  videoEncoderSettings: { type: string; keyint_sec?: number; bitrate?: number; [setting: string]: unknown }
  audioSettings: { inputs?: AudioSource[]; outputs?: AudioSource[] }
}

export interface ReplayOptions {
  bufferSecond: number
  rootFolder: string
  /** Gets a file that can't be written to the other one. Not every recorder knows it. */
  spareFolder?: string
  /** The mask of the tracks that files get; track 1 when not given. */
  audioTrack?: number
  fileFormat?: string
}

export interface Replay {
  filePath?: string
  /** Milliseconds. */
  duration?: number
  /** Wall-clock time of the first frame, in milliseconds. */
  startTimeEpoch?: number
  error?: unknown
}

/** Counters since the buffer started; any may be missing. */
export interface RecorderStatistics {
  /** Percent of the whole machine. */
  cpuUsage?: number
  renderSkippedFrames?: number
  renderTotalFrames?: number
  outputSkippedFrames?: number
  outputTotalFrames?: number
}

export interface RecorderEvents {
  stats: [...unknown[], RecorderStatistics]
  error: [...unknown[]]
  'replays-started': [...unknown[]]
}

/** A replay's error when the game was out of sight for as long as the clip would be. */
export const NOTHING_SEEN = 'nothing was to be seen in that time'
/** The same when the first picture is about to come, as after the machine was asleep. */
export const JUST_STARTING = 'the recording is just starting'

/** The recorder's code for a buffer that is refused because an earlier one still runs or stops. */
export const ALREADY_RUNNING = -997

/** What the recorder package's rejections carry beside the message. */
export interface RecorderError extends Error {
  code?: number
  codeStr?: string
  internalError?: unknown
}

export interface RecorderPackage extends PackageEvents<RecorderEvents> {
  removeAllListeners(): unknown
  queryInformation(): Promise<RecorderInformation>
  createSettingsBuilder(options?: SettingsBuilderOptions): Promise<SettingsBuilder>
  /** Rejects with `ALREADY_RUNNING`, "AlreadyRunning", while an earlier buffer still runs or stops. */
  startReplays(options: ReplayOptions, settings: CaptureSettings): Promise<void>
  stopReplays(): Promise<void>
  /**
   * Records the same from now on with these settings and this length, and keeps the seconds held. Only what was heard
   * with a microphone that is switched off is gone. Not every recorder can.
   */
  adjustReplays?(options: Pick<ReplayOptions, 'bufferSecond' | 'audioTrack'>, settings: CaptureSettings): Promise<void>
  /** What did not work for the last game may work for the next one. Not every recorder remembers such things. */
  forgetFailures?(): void
  /**
   * Rejects when the cut is refused; else the callback gets the file once it is whole. The clip ends `endedAgo`
   * milliseconds before the call. Not every recorder can do that; clips of the others end with it.
   */
  captureReplay(
    options: { fileName: string; pastDuration: number; endedAgo?: number; timeout: 0 },
    done: (replay: Replay | undefined) => void,
  ): Promise<void>
  /** "active" while the buffer records. */
  getReplayState(): Promise<string>
}
