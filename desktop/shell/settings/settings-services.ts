import type {
  AutoClipTriggerView,
  FacecamBorderChoice,
  MicrophoneOption,
  VideoEncoderOption,
  VoiceClipStatus,
} from '../../../shared/bridge/settings.ts'

/** The services that changing a setting affects, as far as the settings use them. */
export interface SettingsServices {
  /** Undefined until it has started. */
  recorder: () => RecorderChoices | undefined
  autoClips: AutoClipTriggers
  discord: Refreshable
  nowPlaying: Refreshable
  voiceClip: VoiceClip
  camera: Camera
  ads: { openPrivacySettings(): Promise<void>; clearUserEmail(): void }
  /** Begins or ends recording the game that runs. */
  clippingSwitched: (on: boolean) => void
  /** Something that a required update may wait for has changed. */
  reevaluateUpdates: () => void
  /** Moves the main window back after a game had pushed it to another screen. */
  undoWindowPlacement: () => void
}

interface Refreshable {
  /** Does what the settings now ask. */
  refresh(): void
}

interface RecorderChoices {
  reapplyMicrophone(): void
  reapplyClipSettings(): void
  listMicrophones(): Promise<readonly MicrophoneOption[]>
  listVideoEncoders(): Promise<readonly VideoEncoderOption[]>
}

interface AutoClipTriggers {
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

/** Clips that the player asks for aloud. */
interface VoiceClip extends Refreshable {
  /** Whether this build knows the words. */
  isOffered: boolean
  status(): VoiceClipStatus
}

/** The player's camera, which is recorded beside the game. */
export interface Camera extends Refreshable {
  access(): Promise<{ state: 'granted' | 'undetermined' | 'denied' | 'unknown'; canPrompt: boolean }>
  ensureAccess(): Promise<'granted' | 'denied' | 'unknown'>
  openPrivacySettings(): Promise<boolean>
  /** It could not be recorded, or not go on. */
  isFailing(): boolean
  /** The label of the camera that records now. */
  recordingLabel(): string | undefined
  /** Lets the player choose a picture to frame the camera with. */
  chooseBorder(): Promise<FacecamBorderChoice>
  borderPreview(image: string): Promise<string | null>
}
