/*
 * Declares the calls and events through which the player's preferences are read and changed, with
 * the shapes of what they carry. Getters take at most a user key and answer the present value.
 * Setters answer the same type as their getter, so a caller can show what came back instead of
 * assuming that its own value was taken. Three values can also change without a call from the
 * listener: the voice clip status, running in the background and the failing camera. Those have an
 * event beside their getter; the getter gives the starting value and the event carries later ones,
 * so listening has to begin before asking if no change in between is to be missed.
 */
import type { FacecamLayout } from '../facecam-layout.ts'
import type { TriggerOption } from '../game-events/triggers.ts'
import { event, request } from './define.ts'

/**
 * These are kept per user: both calls that carry them take a `userKey` first. The setter demands
 * the two clip fields and leaves the two screenshot fields optional, so `{ autoDeleteLocal: true,
 * autoImport: false }` compiles, while `{ autoImport: false }` alone doesn't. A new field added
 * here is optional for the setter but required in its answer.
 */
export interface ClipCloudChoices {
  autoDeleteLocal: boolean
  autoImport: boolean
  /**
   * Optional when setting, as is the other screenshot field, yet present in the answer, so a
   * caller that left it out learns its value from there.
   */
  screenshotAutoImport: boolean
  screenshotAutoDeleteLocal: boolean
}

/**
 * Both the getter and the setter answer this wider shape. `answered` is not among the fields that
 * the setter accepts, so a page can read it but has no typed way to send it.
 */
export interface AnsweredClipCloudChoices extends ClipCloudChoices {
  /** False until this user has been asked. */
  answered: boolean
}

/**
 * Used as the key of a `Record`, so an answer holds a boolean for all three sounds. Setting
 * changes one by name: `setCaptureSound('autoClip', false)` still answers the whole record. A name
 * added here becomes a required key wherever such a record is built.
 */
export type CaptureSound = 'clipSaved' | 'autoClip' | 'screenshotSaved'

/**
 * An entry of the list to choose from. The choice itself travels as a plain string through
 * `getVideoEncoder` and `setVideoEncoder`, so the compiler doesn't notice a string that is missing
 * from the list.
 */
export interface VideoEncoderOption {
  type: string
  name: string
}

/**
 * As with encoders, the chosen microphone is read and set as a bare string, and the types don't
 * tie it to an entry that is still listed.
 */
export interface MicrophoneOption {
  id: string
  name: string
}

/** `image` names the stored picture. */
export type FacecamBorderChoice =
  | { ok: true; image: string }
  | { ok: false; problem: 'cancelled' | 'svg' | 'unsupported' | 'opaque' | 'too-large' | 'unreadable' }

/**
 * The answer names its camera, even though the setter's `label` may be left out. A page can
 * compare that label with the camera it shows before it applies the number.
 */
export interface FacecamOffset {
  /** The camera that the offset belongs to. */
  label: string
  /**
   * In milliseconds. The setter takes this first and the label second, the reverse of the order
   * here.
   */
  offsetMs: number
}

/** The games that can be clipped by their own events, by name, with the moments that cut a clip. */
export type AutoClipTriggerView = readonly TriggerOption[]

/**
 * Separate from the on/off preference: `setVoiceClip` answers only a boolean, which can't tell
 * whether anything is listening. A page that shows the real state needs this value, first from
 * `getVoiceClipStatus` and then from `onVoiceClipStatus`.
 */
export type VoiceClipStatus =
  | 'off'
  /** The models are being fetched, or the microphone opens. */
  | 'preparing'
  | 'unavailable'
  /** Windows lacks Microsoft's Visual C++ runtime, which the player can install. */
  | 'runtime-missing'
  | 'microphone-denied'
  /** Nothing listens until a game is recorded. */
  | 'waiting'
  | 'listening'

/**
 * Type arguments are gone at run time, so members with two parameters state that count again as a
 * value after the channel's name. Optional parameters count too: `setFacecamDevice` gives 2
 * although its `label` may be missing. Members with one parameter or none give no number, so
 * adding a second parameter means adding the count as well.
 */
export const settings = {
  getClipCloudChoices: request<(userKey: string) => AnsweredClipCloudChoices>('settings:get-clip-cloud-choices'),
  setClipCloudChoices: request<
    (
      userKey: string,
      choices: Pick<ClipCloudChoices, 'autoDeleteLocal' | 'autoImport'> & Partial<ClipCloudChoices>,
    ) => AnsweredClipCloudChoices
  >('settings:set-clip-cloud-choices', 2),
  getSaveStyledToCloud: request<() => boolean>('settings:get-save-styled-to-cloud'),
  setSaveStyledToCloud: request<(on: boolean) => boolean>('settings:set-save-styled-to-cloud'),
  getClipping: request<() => boolean>('settings:get-clipping'),
  setClipping: request<(on: boolean) => boolean>('settings:set-clipping'),
  getAutoClip: request<() => boolean>('settings:get-auto-clip'),
  setAutoClip: request<(on: boolean) => boolean>('settings:set-auto-clip'),
  getVoiceClipOffered: request<() => boolean>('settings:get-voice-clip-offered'),
  getVoiceClip: request<() => boolean>('settings:get-voice-clip'),
  setVoiceClip: request<(on: boolean) => boolean>('settings:set-voice-clip'),
  getVoiceClipStatus: request<() => VoiceClipStatus>('settings:get-voice-clip-status'),
  onVoiceClipStatus: event<VoiceClipStatus>('voice-clip:status'),
  getAutoClipPauseDuringVod: request<() => boolean>('settings:get-auto-clip-pause-during-vod'),
  setAutoClipPauseDuringVod: request<(on: boolean) => boolean>('settings:set-auto-clip-pause-during-vod'),
  getAutoClipTriggers: request<() => AutoClipTriggerView>('settings:get-auto-clip-triggers'),
  setAutoClipTriggers: request<(gameId: string, triggers: readonly string[]) => AutoClipTriggerView>(
    'settings:set-auto-clip-triggers',
    2,
  ),
  setAutoClipKillCount: request<(gameId: string, count: number) => AutoClipTriggerView>(
    'settings:set-auto-clip-kill-count',
    2,
  ),
  getInGameBanner: request<() => boolean>('settings:get-in-game-banner'),
  setInGameBanner: request<(on: boolean) => boolean>('settings:set-in-game-banner'),
  getInGameBannerPersist: request<() => boolean>('settings:get-in-game-banner-persist'),
  setInGameBannerPersist: request<(on: boolean) => boolean>('settings:set-in-game-banner-persist'),
  getCaptureSounds: request<() => Record<CaptureSound, boolean>>('settings:get-capture-sounds'),
  setCaptureSound: request<(sound: CaptureSound, on: boolean) => Record<CaptureSound, boolean>>(
    'settings:set-capture-sound',
    2,
  ),
  getDiscordActivity: request<() => boolean>('settings:get-discord-activity'),
  setDiscordActivity: request<(on: boolean) => boolean>('settings:set-discord-activity'),
  getNowPlaying: request<() => boolean>('settings:get-now-playing'),
  setNowPlaying: request<(on: boolean) => boolean>('settings:set-now-playing'),
  getGameWindowPlacement: request<() => boolean>('settings:get-game-window-placement'),
  setGameWindowPlacement: request<(on: boolean) => boolean>('settings:set-game-window-placement'),
  getSessionReview: request<() => boolean>('settings:get-session-review'),
  setSessionReview: request<(on: boolean) => boolean>('settings:set-session-review'),
  getClipLength: request<() => number>('settings:get-clip-length'),
  setClipLength: request<(seconds: number) => number>('settings:set-clip-length'),
  getCaptureHeight: request<() => number>('settings:get-capture-height'),
  setCaptureHeight: request<(height: number) => number>('settings:set-capture-height'),
  getVideoEncoder: request<() => string>('settings:get-video-encoder'),
  setVideoEncoder: request<(encoder: string) => string>('settings:set-video-encoder'),
  listVideoEncoders: request<() => readonly VideoEncoderOption[]>('settings:list-video-encoders'),
  getVideoBitrate: request<() => number>('settings:get-video-bitrate'),
  setVideoBitrate: request<(kbps: number) => number>('settings:set-video-bitrate'),
  openAdPrivacy: request<() => void>('settings:open-ad-privacy'),
  getAdsEmailTargeting: request<() => boolean>('settings:get-ads-email-targeting'),
  setAdsEmailTargeting: request<(on: boolean) => boolean>('settings:set-ads-email-targeting'),
  getAutomaticUpdates: request<() => boolean>('settings:get-automatic-updates'),
  setAutomaticUpdates: request<(on: boolean) => boolean>('settings:set-automatic-updates'),
  getLaunchOnStartup: request<() => boolean>('settings:get-launch-on-startup'),
  setLaunchOnStartup: request<(on: boolean) => boolean>('settings:set-launch-on-startup'),
  getBackgroundRun: request<() => boolean>('settings:get-background-run'),
  /** The player has changed it, maybe in the tray. */
  onBackgroundRun: event<boolean>('settings:background-run'),
  setBackgroundRun: request<(on: boolean) => boolean>('settings:set-background-run'),
  getRecordMicrophone: request<() => boolean>('settings:get-record-microphone'),
  setRecordMicrophone: request<(on: boolean) => boolean>('settings:set-record-microphone'),
  getMicrophoneDevice: request<() => string>('settings:get-microphone-device'),
  setMicrophoneDevice: request<(deviceId: string) => string>('settings:set-microphone-device'),
  listMicrophones: request<() => readonly MicrophoneOption[]>('settings:list-microphones'),
  getFacecamEnabled: request<() => boolean>('settings:get-facecam-enabled'),
  setFacecamEnabled: request<(on: boolean) => boolean>('settings:set-facecam-enabled'),
  ensureCameraAccess: request<() => 'granted' | 'denied' | 'unknown'>('settings:ensure-camera-access'),
  getCameraAccess:
    request<() => { state: 'granted' | 'undetermined' | 'denied' | 'unknown'; canPrompt: boolean }>(
      'settings:get-camera-access',
    ),
  openCameraPrivacySettings: request<() => boolean>('settings:open-camera-privacy'),
  /** The camera could not be recorded, or has dropped out. */
  getFacecamFailing: request<() => boolean>('settings:get-facecam-failing'),
  onFacecamFailing: event<boolean>('facecam:failing'),
  getFacecamDevice: request<() => string>('settings:get-facecam-device'),
  setFacecamDevice: request<(deviceId: string, label?: string) => string>('settings:set-facecam-device', 2),
  getFacecamLayout: request<() => FacecamLayout>('settings:get-facecam-layout'),
  setFacecamLayout: request<(layout: FacecamLayout) => FacecamLayout>('settings:set-facecam-layout'),
  chooseFacecamBorder: request<() => FacecamBorderChoice>('settings:choose-facecam-border'),
  facecamBorderPreview: request<(image: string) => string | null>('settings:facecam-border-preview'),
  getFacecamOffset: request<() => FacecamOffset>('settings:get-facecam-offset'),
  setFacecamOffset: request<(offsetMs: number, label?: string) => FacecamOffset>('settings:set-facecam-offset', 2),
  getFacecamSeparateTrack: request<() => boolean>('settings:get-facecam-separate-track'),
  setFacecamSeparateTrack: request<(on: boolean) => boolean>('settings:set-facecam-separate-track'),
}
