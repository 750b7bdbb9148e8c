/*
 * Reads and writes the desktop preferences as one JSON file in a given folder. A read looks at
 * `file.current`; a change passes through `update`, which lays a patch over the present record,
 * normalizes the result and hands it to the file. The camera, cloud, VOD and capture methods
 * translate between the shapes of the bridge and the flat preference names. The VOD and capture
 * setters parse their input first and read the settings again after the write.
 */
import { join } from 'node:path'
import { z } from 'zod'
import type { StreamCaptureSettings } from '../../../shared/bridge/obs.ts'
import type { AnsweredClipCloudChoices, ClipCloudChoices, FacecamOffset } from '../../../shared/bridge/settings.ts'
import type { VodSettings } from '../../../shared/bridge/vod.ts'
import { defined } from '../../../shared/defined.ts'
import { createJsonFile } from '../../files/json-file.ts'
import {
  facecamOffsetMs,
  normalizeSettings,
  preferenceOf,
  type PreferenceName,
  type PreferenceValue,
  type SettingsPatch,
  type SettingsRecord,
} from './settings-record.ts'

export const SETTINGS_FILE = 'kestova-desktop-settings.json'

/**
 * Every preference of this machine, in one file. All answers come from what is stored, also after a write that failed.
 */
export interface SettingsStore {
  /** What the file holds, without the usual values. */
  read(): SettingsRecord
  get<Name extends PreferenceName>(name: Name): PreferenceValue<Name>
  write(patch: SettingsPatch): Promise<void>
  /** Like `write`, with a patch made from the settings as they stand when its turn comes. */
  update(change: (now: SettingsRecord) => SettingsPatch): Promise<void>

  /** The speech model that fits the language of the captions. */
  captionSpeechModel(): 'medium.en-q5_0' | 'medium-q5_0'
  /** Without the label of a camera, for the one that recorded last. */
  facecamOffset(label?: string): FacecamOffset
  setFacecamOffset(offsetMs: unknown, label: string): Promise<void>
  /** To be called when a camera begins to record. It takes over an offset that was set before its name was known. */
  noteCapturedCamera(camera: { deviceId: string; label: string }): Promise<void>
  clipCloudChoices(userKey: string): AnsweredClipCloudChoices
  setClipCloudChoices(userKey: string, choices: ClipCloudChoicesPatch): Promise<void>
  vodSettings(): VodSettings
  setVodSettings(patch: unknown): Promise<VodSettings>
  streamCapture(): StreamCaptureSettings
  setStreamCapture(patch: unknown): Promise<StreamCaptureSettings>
}

/**
 * The two clip choices must be given. The screenshot choices may be left out and then keep the
 * value they have.
 */
type ClipCloudChoicesPatch = Pick<ClipCloudChoices, 'autoDeleteLocal' | 'autoImport'> & Partial<ClipCloudChoices>

/** Stands for a camera that the system chooses, until one has been recorded. */
const NAMELESS = ''

/**
 * A wrong value turns into undefined and does not fail the whole object: `{ keepLocalVods: 45,
 * socialMoments: true }` still yields `socialMoments: true`.
 */
const optional = <T>(schema: z.ZodType<T>) => schema.optional().catch(undefined)
/**
 * The outer `catch` serves input that is no object at all, such as null or a text: it becomes an
 * empty patch, which changes nothing.
 */
const vodPatch = z
  .object({
    keepLocalVods: optional(z.literal(['forever', 30, 90])),
    convertMkvOnImport: optional(z.boolean()),
    importFromTwitch: optional(z.boolean()),
    socialMoments: optional(z.boolean()),
    socialScanMode: optional(z.enum(['local', 'cloud'])),
  })
  .catch({})
const streamCapturePatch = z
  .object({
    captureEnabled: optional(z.boolean()),
    startRecordOnLive: optional(z.boolean()),
    stopRecordOnStreamEnd: optional(z.boolean()),
  })
  .catch({})

/**
 * The answer for a user without an entry, and the base under a stored one. The same object is
 * handed out each time, so a caller must not change it.
 */
const NO_CHOICES: AnsweredClipCloudChoices = {
  answered: false,
  autoDeleteLocal: false,
  autoImport: false,
  screenshotAutoImport: false,
  screenshotAutoDeleteLocal: false,
}

export function createSettingsStore({ folder }: { folder: string }): SettingsStore {
  const file = createJsonFile<SettingsRecord>({
    path: join(folder, SETTINGS_FILE),
    parse: normalizeSettings,
    // Normalizing an empty object gives fresh settings the same shape and version as parsed ones.
    empty: () => normalizeSettings({}),
    warn: (message, error, during) => console.warn(`[settings] failed to ${during} desktop settings:`, message, error),
  })
  const get = <Name extends PreferenceName>(name: Name) => preferenceOf(file.current, name)

  // The merge comes before the check. An invalid value in a patch therefore displaces the stored
  // one and is then dropped, so whoever wants to keep the old value has to check the patch
  // beforehand.
  async function update(change: (now: SettingsRecord) => SettingsPatch) {
    await file.update((now) => normalizeSettings({ ...now, ...change(now) }))
  }
  const write = (patch: SettingsPatch) => update(() => patch)

  function lastCamera() {
    const captured = get('facecamCapturedCamera')
    // The recorded label counts just while its device is still the chosen one; after another
    // choice the label of that device answers. An empty label falls through `||` as well.
    const remembered = captured?.deviceId === get('facecamDeviceId') ? captured.label : ''
    return remembered || get('facecamDeviceLabel')
  }

  function facecamOffset(label = lastCamera()) {
    const timing = get('facecamTiming') ?? {}
    // `Object.hasOwn` keeps a camera labelled `constructor` from finding what each plain object
    // inherits. A label without an entry has the offset 0.
    return { label, offsetMs: Object.hasOwn(timing, label) ? (timing[label]?.offsetMs ?? 0) : 0 }
  }

  function clipCloudChoices(userKey: string): AnsweredClipCloudChoices {
    const choices = get('clipCloudChoicesByUser') ?? {}
    // `answered` comes last, as the existence of an entry is what makes it true, whatever the
    // entry holds.
    return Object.hasOwn(choices, userKey) ? { ...NO_CHOICES, ...choices[userKey], answered: true } : NO_CHOICES
  }

  function vodSettings(): VodSettings {
    const socialScanMode = get('vodSocialScanMode')
    return {
      keepLocalVods: get('vodKeepLocal'),
      convertMkvOnImport: get('vodConvertMkv'),
      importFromTwitch: get('vodImportFromTwitch'),
      socialMoments: get('vodSocialMoments'),
      ...(socialScanMode && { socialScanMode }),
    }
  }

  const streamCapture = (): StreamCaptureSettings => ({
    captureEnabled: get('streamCaptureEnabled'),
    startRecordOnLive: get('obsStartRecordOnLive'),
    stopRecordOnStreamEnd: get('obsStopRecordOnStreamEnd'),
  })

  return {
    read: () => file.current,
    get,
    write,
    update,
    captionSpeechModel: () => (get('captionsLanguage') === 'en' ? 'medium.en-q5_0' : 'medium-q5_0'),
    facecamOffset,
    // Input that is no valid offset counts as 0, and normalizing removes entries of 0, so such a
    // call clears the offset of this camera.
    setFacecamOffset: (offsetMs, label) =>
      update(({ facecamTiming }) => ({
        facecamTiming: { ...facecamTiming, [label]: { offsetMs: facecamOffsetMs.catch(0).parse(offsetMs) } },
      })),
    // Takes the nameless entry out and files it under the camera's label, where it wins over an
    // older offset: `{ '': -250, Cam: 100 }` becomes `{ Cam: -250 }`. Without a nameless entry the
    // offsets stay as they are.
    noteCapturedCamera: (camera) =>
      update(({ facecamTiming: { [NAMELESS]: early, ...timing } = {} }) => ({
        facecamCapturedCamera: camera,
        facecamTiming: { ...timing, ...(early && { [camera.label]: early }) },
      })),
    clipCloudChoices,
    // Starts from the user's full set of choices, so a first answer stores false for what it
    // leaves out. The entries of other users are copied along.
    setClipCloudChoices: (userKey, choices) =>
      update(({ clipCloudChoicesByUser }) => ({
        clipCloudChoicesByUser: { ...clipCloudChoicesByUser, [userKey]: { ...clipCloudChoices(userKey), ...choices } },
      })),
    vodSettings,
    async setVodSettings(patch) {
      const { keepLocalVods, convertMkvOnImport, importFromTwitch, socialMoments, socialScanMode } =
        vodPatch.parse(patch)
      // Absent and wrong fields are undefined here. They have to be dropped, as an undefined value
      // in the patch would displace the stored one when `update` spreads it.
      await write(
        defined({
          vodKeepLocal: keepLocalVods,
          vodConvertMkv: convertMkvOnImport,
          vodImportFromTwitch: importFromTwitch,
          vodSocialMoments: socialMoments,
          vodSocialScanMode: socialScanMode,
        }),
      )
      return vodSettings()
    },
    streamCapture,
    async setStreamCapture(patch) {
      const { captureEnabled, startRecordOnLive, stopRecordOnStreamEnd } = streamCapturePatch.parse(patch)
      // The same dropping of undefined fields as in `setVodSettings`, for the same reason.
      await write(
        defined({
          streamCaptureEnabled: captureEnabled,
          obsStartRecordOnLive: startRecordOnLive,
          obsStopRecordOnStreamEnd: stopRecordOnStreamEnd,
        }),
      )
      return streamCapture()
    },
  }
}
