import { z } from 'zod'
import { captionPreset } from '../../../shared/captions/caption-style.ts'
import { normalizeFacecamLayout } from '../../../shared/facecam-layout.ts'
import { padBinding } from '../../../shared/pad-binding.ts'
import { VIDEO_ENCODERS } from '../../../shared/video-encoders.ts'

const SETTINGS_VERSION = 4

export const CAPTION_LANGUAGES = ['en', 'de', 'es', 'fr', 'ja', 'pt', 'zh'] as const
export const CAPTURE_SOUNDS = ['clipSaved', 'autoClip', 'screenshotSaved'] as const

const text = z.string()
const flag = z.boolean()
const wholeNumber = (least: number, most: number) => z.int().min(least).max(most)
const consent = z.enum(['enabled', 'declined'])

/** Keeps the elements that fit; a list without any counts as missing. */
const listOf = <T>(element: z.ZodType<T>) =>
  z
    .array(z.unknown())
    .transform((stored) => stored.flatMap((each) => keep(element, each)))
    .refine((kept) => kept.length > 0)

/** Keeps the entries that fit; a map without any counts as missing. */
const mapOf = <T>(entry: z.ZodType<T>) =>
  z
    .record(text, z.unknown())
    .transform((stored): Record<string, T> =>
      Object.fromEntries(
        Object.entries(stored).flatMap(([key, value]) => keep(entry, value).map((kept) => [key, kept])),
      ),
    )
    .refine((kept) => Object.keys(kept).length > 0)

function keep<T>(schema: z.ZodType<T>, value: unknown): T[] {
  const { success, data } = schema.safeParse(value)
  return success ? [data] : []
}

/** Only exactly true is true; anything else, or nothing, is false. */
const exactlyTrue = flag.catch(false)
const clipCloudChoices = z.object({
  autoDeleteLocal: exactlyTrue,
  autoImport: exactlyTrue,
  screenshotAutoImport: exactlyTrue,
  screenshotAutoDeleteLocal: exactlyTrue,
})

/** How many milliseconds the camera's picture is ahead of the game's. */
export const facecamOffsetMs = z.number().transform((offset) => Math.round(Math.min(1000, Math.max(-1000, offset))))
/**
 * Older files store the opposite: how much later than the game the camera is cut, which is 60 ms without any
 * correction.
 */
const olderTiming = z.object({ leadMs: z.number() }).transform(({ leadMs }) => ({ offsetMs: 60 - leadMs }))
const facecamTiming = z
  .union([z.object({ offsetMs: z.number() }), olderTiming])
  .pipe(z.object({ offsetMs: facecamOffsetMs.refine((offset) => offset !== 0) }))

interface Preference<T, Fallback> {
  schema: z.ZodType<T>
  fallback: Fallback
}
const setting = <T, Fallback extends T | undefined = undefined>(
  schema: z.ZodType<T>,
  fallback?: Fallback,
): Preference<T, Fallback> => ({ schema, fallback: fallback as Fallback })

/** Every preference of this machine: the values that it may have, and the usual one. */
const preferences = {
  captureKeycode: setting(z.number()),
  clipKeycode: setting(z.number()),
  quickSnipKeycode: setting(z.number()),
  captureModifiers: setting(z.number()),
  clipModifiers: setting(z.number()),
  quickSnipModifiers: setting(z.number()),
  captureMouseButton: setting(z.number()),
  clipMouseButton: setting(z.number()),
  quickSnipMouseButton: setting(z.number()),
  capturePad: setting(padBinding),
  clipPad: setting(padBinding),
  quickSnipPad: setting(padBinding),

  streamCaptureEnabled: setting(flag, false),
  obsStartRecordOnLive: setting(flag, true),
  obsStopRecordOnStreamEnd: setting(flag, true),
  vodKeepLocal: setting(z.literal(['forever', 30, 90]), 'forever'),
  vodConvertMkv: setting(flag, true),
  vodImportFromTwitch: setting(flag, false),
  vodSocialMoments: setting(flag, true),
  vodSocialScanMode: setting(z.enum(['local', 'cloud'])),

  clipLengthSeconds: setting(z.literal([30, 60, 120, 300]), 30),
  /** Lines of the recorded picture; 0 keeps the game's own. */
  captureHeight: setting(z.literal([0, 1440, 1080, 720, 480]), 720),
  videoEncoder: setting(z.enum(['auto', ...VIDEO_ENCODERS]), 'auto'),
  videoBitrateKbps: setting(z.literal([4000, 6000, 8000, 12_000, 20_000]), 8000),

  screenshotsFolder: setting(text),
  clipsConsent: setting(consent),
  clipSourceFolders: setting(listOf(text)),
  discordClipFolders: setting(listOf(text)),
  hiddenClipIds: setting(listOf(text)),
  mutedClipIds: setting(listOf(text)),
  importedClipTitles: setting(mapOf(text)),
  programGames: setting(mapOf(text)),
  /** The game that was recorded last, and since when. */
  recordedGame: setting(z.object({ name: text, sinceMs: z.number() })),

  clippingEnabled: setting(flag, true),
  showInGameBanner: setting(flag, true),
  inGameBannerPersist: setting(flag, false),
  mutedCaptureSounds: setting(listOf(z.enum(CAPTURE_SOUNDS))),
  discordActivityEnabled: setting(flag, true),
  nowPlayingEnabled: setting(flag, true),
  moveToSecondScreenInGame: setting(flag, true),
  sessionReviewEnabled: setting(flag, true),
  /** Missing until the player has been asked. */
  backgroundRunConsent: setting(consent),
  cmpFirstLayerAnswered: setting(flag),
  launchOnStartup: setting(flag, true),
  automaticUpdates: setting(flag, true),

  recordMicrophoneAudio: setting(flag, true),
  microphoneDeviceId: setting(text),
  facecamEnabled: setting(flag, false),
  facecamDeviceId: setting(text, ''),
  facecamDeviceLabel: setting(text, ''),
  facecamLayout: setting(z.unknown().transform(normalizeFacecamLayout), normalizeFacecamLayout(undefined)),
  facecamTiming: setting(mapOf(facecamTiming)),
  facecamCapturedCamera: setting(z.object({ deviceId: text, label: text })),
  facecamSeparateTrack: setting(flag, true),

  autoClipEnabled: setting(flag, false),
  autoClipPauseDuringVod: setting(flag, false),
  autoClipTriggers: setting(
    mapOf(z.array(z.unknown()).transform((names) => names.filter((name) => typeof name === 'string'))),
  ),
  autoClipKillCounts: setting(mapOf(z.int())),
  autoClipsPerSession: setting(wholeNumber(0, 100), 10),
  voiceClipEnabled: setting(flag, true),
  autoClipCooldownSec: setting(z.number().min(0).max(3600), 45),
  captureSourceMode: setting(z.enum(['auto', 'screen']), 'auto'),
  adsEmailTargetingOptOut: setting(flag, false),

  captionsEnabled: setting(flag, false),
  captionsAutoTranscribe: setting(flag, false),
  saveStyledClipsToCloud: setting(flag, true),
  captionsLanguage: setting(z.enum(CAPTION_LANGUAGES), 'en'),
  captionStylePreset: setting(captionPreset, 'bold-pop'),
  clipCloudChoicesByUser: setting(mapOf(clipCloudChoices)),
}

type Table = typeof preferences
export type PreferenceName = keyof Table
type Stored<Name extends PreferenceName> = Table[Name] extends Preference<infer T, unknown> ? T : never

/** The value that counts: the stored one, else the usual one. */
export type PreferenceValue<Name extends PreferenceName> = Stored<Name> | Table[Name]['fallback']

/** What the settings file holds. A missing key takes its usual value. */
export type SettingsRecord = { version: typeof SETTINGS_VERSION } & {
  [Name in PreferenceName]?: Stored<Name> | undefined
}
export type SettingsPatch = Partial<Omit<SettingsRecord, 'version'>>

/** Drops invalid values. Unknown names are kept: they belong to a newer version, to which the player may return. */
export function normalizeSettings(stored: unknown): SettingsRecord {
  const source = z.record(text, z.unknown()).catch({}).parse(stored)
  const kept = Object.entries(source).flatMap(([name, value]) =>
    isPreference(name) ? keep<unknown>(preferences[name].schema, value).map((valid) => [name, valid]) : [[name, value]],
  )
  return { ...Object.fromEntries(kept), version: SETTINGS_VERSION }
}
const isPreference = (name: string): name is PreferenceName => Object.hasOwn(preferences, name)

export function preferenceOf<Name extends PreferenceName>(record: SettingsRecord, name: Name): PreferenceValue<Name> {
  return (record[name] ?? preferences[name].fallback) as PreferenceValue<Name>
}

/** Whether a preference may take this value. */
export function accepts<Name extends PreferenceName>(name: Name, value: unknown): value is Stored<Name> {
  return preferences[name].schema.safeParse(value).success
}
