/*
 * Builds the functions that answer the page's settings calls on top of a settings store. A change
 * usually takes one path: the unknown value is checked or reduced to a valid one, the write is
 * awaited, the neighbours that the setting affects are told, and the store is read again for the
 * answer. Small builders make the plain getters and setters; calls that store another shape or
 * several values at once are written out. A neighbour may be absent, so each is looked up at the
 * moment of the call and skipped or replaced by a neutral answer.
 */
import { setTimeout as delay } from 'node:timers/promises'
import type { Handlers } from '../../../shared/bridge/define.ts'
import type { settings } from '../../../shared/bridge/settings.ts'
import { normalizeFacecamLayout } from '../../../shared/facecam-layout.ts'
import type { Dialogs } from '../../runtime/runtime.ts'
import type { Neighbours } from '../neighbours.ts'
import type { BackgroundRun } from '../window/background-run.ts'
import { accepts, CAPTURE_SOUNDS, type PreferenceName, type PreferenceValue } from './settings-record.ts'
import type { SettingsStore } from './settings-store.ts'

/** How long the list of triggers waits to hear which games' events are paused. */
const STATUS_WAIT_MS = 750

/**
 * The names of the preferences that are plainly true or false. clippingEnabled maps to its own
 * name and captureHeight to never, which drops out of the union. A flag without a usual value,
 * such as cmpFirstLayerAnswered, drops out too, because its value may be undefined.
 */
type Switch = { [Name in PreferenceName]: PreferenceValue<Name> extends boolean ? Name : never }[PreferenceName]

/**
 * Also narrows the type, so that callers can pass the value on as a string. Text of spaces alone
 * counts as filled.
 */
const isFilledText = (value: unknown): value is string => typeof value === 'string' && value !== ''

/** Answers the page's settings. Whatever the page sends is checked; the answer is what the file then holds. */
export function settingsHandlers(options: {
  store: SettingsStore
  neighbours: Neighbours
  dialogs: Dialogs
  backgroundRun: BackgroundRun
  /**
   * Gets the value as stored; the page's answer waits until this has finished.
   */
  applyLoginItem: (on: boolean) => Promise<void>
  /** Moves the main window back after a game had pushed it to another screen. */
  undoWindowPlacement: () => void
}): Handlers<typeof settings> {
  const { store, neighbours, dialogs, backgroundRun, applyLoginItem, undoWindowPlacement } = options

  // Returns a function that asks the store on each call, so a getter made once at the start still
  // gives the present value.
  const read =
    <Name extends PreferenceName>(name: Name) =>
    () =>
      store.get(name)

  /** Exactly true turns a switch on, anything else turns it off. */
  const turn = (name: Switch, afterwards?: (on: boolean) => unknown) => async (on: unknown) => {
    await store.write({ [name]: on === true })
    // Runs after the write, so a follow-up that reads the store finds the new value. It is
    // awaited, and its failure therefore reaches the page although the setting is already written.
    await afterwards?.(store.get(name))
    return store.get(name)
  }

  const choose =
    <Name extends PreferenceName>(name: Name) =>
    async (value: unknown) => {
      // An unacceptable value is dropped without an error. A clip length of 45 is none of 30, 60,
      // 120 and 300, so nothing is written and the page gets back the length that still holds.
      if (accepts(name, value)) await store.write({ [name]: value })
      return store.get(name)
    }

  const refreshFacecam = () => neighbours.facecam?.refresh()
  function refreshMicrophone() {
    neighbours.recorder?.reapplyMicrophone()
    refreshFacecam()
  }

  function captureSounds() {
    // The stored list names the sounds that are off, so a missing list means that all are on. With
    // only autoClip in it, the answer is false for autoClip and true for the other two.
    const muted = store.get('mutedCaptureSounds') ?? []
    return {
      clipSaved: !muted.includes('clipSaved'),
      autoClip: !muted.includes('autoClip'),
      screenshotSaved: !muted.includes('screenshotSaved'),
    }
  }

  const triggerView = () => neighbours.autoClips?.view() ?? []
  const sendsAdsEmail = () => !store.get('adsEmailTargetingOptOut')

  return {
    getClipCloudChoices: (userKey) => store.clipCloudChoices(isFilledText(userKey) ? userKey : ''),
    async setClipCloudChoices(userKey, choices) {
      if (!isFilledText(userKey)) return store.clipCloudChoices('')
      // The fallback lets the page send null or nothing, which then reads as both required choices
      // being off.
      const { autoDeleteLocal, autoImport, screenshotAutoImport, screenshotAutoDeleteLocal } = choices ?? {}
      // The two screenshot choices are passed on only if they are real booleans; spreading false
      // adds no key. Sending just autoImport as true gives autoDeleteLocal false, autoImport true
      // and no screenshot keys, so the store can tell an unsent choice from a refused one.
      await store.setClipCloudChoices(userKey, {
        autoDeleteLocal: autoDeleteLocal === true,
        autoImport: autoImport === true,
        ...(typeof screenshotAutoImport === 'boolean' && { screenshotAutoImport }),
        ...(typeof screenshotAutoDeleteLocal === 'boolean' && { screenshotAutoDeleteLocal }),
      })
      return store.clipCloudChoices(userKey)
    },
    getSaveStyledToCloud: read('saveStyledClipsToCloud'),
    setSaveStyledToCloud: turn('saveStyledClipsToCloud'),

    getClipping: read('clippingEnabled'),
    setClipping: turn('clippingEnabled', (on) => {
      // Only switching off disarms the recorder here; the two refreshes below run in both
      // directions.
      if (!on) neighbours.recorder?.disarm()
      neighbours.discord?.refresh()
      neighbours.voiceClip?.refresh()
    }),
    getAutoClip: read('autoClipEnabled'),
    setAutoClip: turn('autoClipEnabled'),
    getVoiceClipOffered: () => true,
    getVoiceClip: read('voiceClipEnabled'),
    setVoiceClip: turn('voiceClipEnabled', () => neighbours.voiceClip?.refresh()),
    getVoiceClipStatus: () => neighbours.voiceClip?.status() ?? 'off',
    getAutoClipPauseDuringVod: read('autoClipPauseDuringVod'),
    setAutoClipPauseDuringVod: turn('autoClipPauseDuringVod'),
    async getAutoClipTriggers() {
      // A failed refresh is turned into undefined, so the race below can't reject and the page
      // still gets a list.
      const refreshed = neighbours.autoClips?.refreshStatus().catch(() => undefined)
      // Waits for whichever comes first, the refreshed status or 750 ms. A slower refresh isn't
      // cancelled; the view is simply read without waiting for it.
      if (refreshed) await Promise.race([refreshed, delay(STATUS_WAIT_MS)])
      return triggerView()
    },
    async setAutoClipTriggers(gameId, triggers) {
      // The new map is worked out inside the update, from the map that the store hands in, with an
      // empty one standing in for a missing one. An invalid choice, or no autoClips neighbour,
      // gives an empty patch.
      await store.update(({ autoClipTriggers = {} }) => {
        const changed = neighbours.autoClips?.withTriggers(autoClipTriggers, gameId, triggers)
        return changed ? { autoClipTriggers: changed } : {}
      })
      return triggerView()
    },
    async setAutoClipKillCount(gameId, count) {
      await store.update(({ autoClipKillCounts = {} }) => {
        const changed = neighbours.autoClips?.withKillCount(autoClipKillCounts, gameId, count)
        return changed ? { autoClipKillCounts: changed } : {}
      })
      return triggerView()
    },

    getInGameBanner: read('showInGameBanner'),
    setInGameBanner: turn('showInGameBanner'),
    getInGameBannerPersist: read('inGameBannerPersist'),
    setInGameBannerPersist: turn('inGameBannerPersist'),
    getCaptureSounds: captureSounds,
    async setCaptureSound(sound, on) {
      if (CAPTURE_SOUNDS.includes(sound))
        await store.update(({ mutedCaptureSounds = [] }) => {
          // The sound is taken out first in either case, so muting it twice doesn't list it twice.
          const others = mutedCaptureSounds.filter((muted) => muted !== sound)
          return { mutedCaptureSounds: on === true ? others : [...others, sound] }
        })
      return captureSounds()
    },
    getDiscordActivity: read('discordActivityEnabled'),
    setDiscordActivity: turn('discordActivityEnabled', () => neighbours.discord?.refresh()),
    getNowPlaying: read('nowPlayingEnabled'),
    setNowPlaying: turn('nowPlayingEnabled', () => neighbours.nowPlaying?.refresh()),
    getGameWindowPlacement: read('moveToSecondScreenInGame'),
    setGameWindowPlacement: turn('moveToSecondScreenInGame', (on) => {
      if (!on) undoWindowPlacement()
    }),
    getSessionReview: read('sessionReviewEnabled'),
    setSessionReview: turn('sessionReviewEnabled'),

    getClipLength: read('clipLengthSeconds'),
    setClipLength: choose('clipLengthSeconds'),
    getCaptureHeight: read('captureHeight'),
    setCaptureHeight: choose('captureHeight'),
    getVideoEncoder: read('videoEncoder'),
    setVideoEncoder: choose('videoEncoder'),
    listVideoEncoders: () => neighbours.recorder?.listVideoEncoders() ?? [],
    getVideoBitrate: read('videoBitrateKbps'),
    setVideoBitrate: choose('videoBitrateKbps'),

    openAdPrivacy: () => neighbours.ads?.openPrivacySettings(),
    getAdsEmailTargeting: sendsAdsEmail,
    async setAdsEmailTargeting(on) {
      // The file stores the refusal, the opposite of what the page sends. True stores false;
      // anything else counts as opting out, and the address is then cleared below.
      await store.write({ adsEmailTargetingOptOut: on !== true })
      if (!sendsAdsEmail()) neighbours.ads?.clearUserEmail()
      return sendsAdsEmail()
    },

    getAutomaticUpdates: read('automaticUpdates'),
    setAutomaticUpdates: turn('automaticUpdates', () => neighbours.updater?.reevaluate()),
    getLaunchOnStartup: read('launchOnStartup'),
    setLaunchOnStartup: turn('launchOnStartup', applyLoginItem),
    getBackgroundRun: () => backgroundRun.isEnabled(),
    setBackgroundRun: (on) => backgroundRun.enable(on === true),

    getRecordMicrophone: read('recordMicrophoneAudio'),
    setRecordMicrophone: turn('recordMicrophoneAudio', refreshMicrophone),
    getMicrophoneDevice: () => store.get('microphoneDeviceId') ?? '',
    async setMicrophoneDevice(deviceId) {
      await store.write({ microphoneDeviceId: isFilledText(deviceId) ? deviceId : '' })
      refreshMicrophone()
      return store.get('microphoneDeviceId') ?? ''
    },
    listMicrophones: () => neighbours.recorder?.listMicrophones() ?? [],

    getFacecamEnabled: read('facecamEnabled'),
    setFacecamEnabled: turn('facecamEnabled', refreshFacecam),
    ensureCameraAccess: () => neighbours.facecam?.ensureCameraAccess() ?? 'unknown',
    getCameraAccess: () => neighbours.facecam?.cameraAccess() ?? { state: 'unknown', canPrompt: false },
    openCameraPrivacySettings: () => neighbours.facecam?.openCameraPrivacySettings() ?? false,
    getFacecamDevice: read('facecamDeviceId'),
    async setFacecamDevice(deviceId, label) {
      const chosen = isFilledText(deviceId)
      // Device and label go into one write so that they stay a pair. Without a device the label is
      // dropped, even if the page sent one.
      await store.write({
        facecamDeviceId: chosen ? deviceId : '',
        facecamDeviceLabel: chosen && isFilledText(label) ? label : '',
      })
      refreshFacecam()
      return store.get('facecamDeviceId')
    },
    getFacecamLayout: read('facecamLayout'),
    async setFacecamLayout(layout) {
      await store.write({ facecamLayout: normalizeFacecamLayout(layout) })
      return store.get('facecamLayout')
    },
    async chooseFacecamBorder() {
      // Answered before the dialog opens, since without the facecam neighbour nothing could import
      // the chosen picture.
      if (!neighbours.facecam) return { ok: false, problem: 'unreadable' }
      const filters = [{ name: 'PNG or WebP', extensions: ['png', 'webp'] }]
      const [path] = await dialogs.open({ kind: 'file', filters })
      return path ? neighbours.facecam.importBorder(path) : { ok: false, problem: 'cancelled' }
    },
    facecamBorderPreview: (file) => neighbours.facecam?.borderPreview(file) ?? null,
    getFacecamOffset: () => store.facecamOffset(),
    async setFacecamOffset(offsetMs, label) {
      // The offset belongs to one camera, known by its label. If the page names none, the label
      // that the store reports is used, and the same label serves for both the write and the
      // answer.
      const camera = isFilledText(label) ? label : store.facecamOffset().label
      await store.setFacecamOffset(offsetMs, camera)
      return store.facecamOffset(camera)
    },
    getFacecamSeparateTrack: read('facecamSeparateTrack'),
    // Not made with turn, which would store false for a missing value; here undefined stores true.
    async setFacecamSeparateTrack(on) {
      // Only an explicit no mixes the camera into the picture for good.
      await store.write({ facecamSeparateTrack: on !== false })
      return store.get('facecamSeparateTrack')
    },
  }
}
