/*
 * Answers the page's settings calls from a settings store and passes changes on to the services
 * that must act on them. A new value is checked or reduced to a valid one, written and awaited,
 * and only then are the services told, so that they can read the new state from the store. The
 * answer is read back after that, which is why a refused value comes back as the one that still
 * holds. The recorder is fetched at each use because it may not have started; the other services
 * are held from the start.
 */
import { setTimeout as delay } from 'node:timers/promises'
import type { Handlers } from '../../../shared/bridge/define.ts'
import type { settings } from '../../../shared/bridge/settings.ts'
import { normalizeFacecamLayout } from '../../../shared/facecam-layout.ts'
import type { BackgroundRun } from '../window/background-run.ts'
import { accepts, CAPTURE_SOUNDS, type PreferenceName, type PreferenceValue } from './settings-record.ts'
import type { SettingsServices } from './settings-services.ts'
import type { SettingsStore } from './settings-store.ts'

/** How long the list of triggers waits to hear which games' events are paused. */
const STATUS_WAIT_MS = 750

/**
 * Looks up, for each preference, its own name if its value is a boolean and never otherwise, then
 * joins the results. This keeps turn from being used on a preference such as videoBitrateKbps,
 * where writing true or false would make no sense.
 */
type Switch = { [Name in PreferenceName]: PreferenceValue<Name> extends boolean ? Name : never }[PreferenceName]

/**
 * Guards ids and labels that come from the page, where the declared type proves nothing at run
 * time.
 */
const isFilledText = (value: unknown): value is string => typeof value === 'string' && value !== ''

/** Answers the page's settings. Whatever the page sends is checked; the answer is what the file then holds. */
export function settingsHandlers({
  store,
  services,
  backgroundRun,
  applyLoginItem,
}: {
  store: SettingsStore
  services: SettingsServices
  backgroundRun: BackgroundRun
  applyLoginItem: (on: boolean) => Promise<void>
}): Handlers<typeof settings> {
  // recorder is taken out as a function, not as its result, so that a recorder which starts later
  // is still found. Calling it here once would fix it at undefined for good.
  const { recorder, autoClips, discord, nowPlaying, voiceClip, camera, ads } = services

  const read =
    <Name extends PreferenceName>(name: Name) =>
    () =>
      store.get(name)

  /** Exactly true turns a switch on, anything else turns it off. */
  const turn = (name: Switch, afterwards?: (on: boolean) => unknown) => async (on: unknown) => {
    await store.write({ [name]: on === true })
    // The follow-up gets the value read back from the store, not the raw one from the page.
    // Awaiting it means that launchOnStartup, for one, answers only after applyLoginItem is done.
    await afterwards?.(store.get(name))
    return store.get(name)
  }

  const choose =
    <Name extends PreferenceName>(name: Name, afterwards?: () => unknown) =>
    async (value: unknown) => {
      // Refusing early also skips the follow-up, so the recorder isn't made to reapply settings
      // that didn't change. A capture height of 900 is refused; 1080 is written, then reapplied.
      if (!accepts(name, value)) return store.get(name)
      await store.write({ [name]: value })
      afterwards?.()
      return store.get(name)
    }

  // Does nothing while there is no recorder.
  const refreshClips = () => recorder()?.reapplyClipSettings()
  // Shared by the microphone's switch and the choice of device, since recorder, camera and voice
  // clips are all refreshed after either.
  function refreshMicrophone() {
    recorder()?.reapplyMicrophone()
    camera.refresh()
    voiceClip.refresh()
  }

  function captureSounds() {
    // Turns the stored list of muted sounds into one flag per sound, true for those that are
    // heard. No stored list gives three times true.
    const muted = store.get('mutedCaptureSounds') ?? []
    return {
      clipSaved: !muted.includes('clipSaved'),
      autoClip: !muted.includes('autoClip'),
      screenshotSaved: !muted.includes('screenshotSaved'),
    }
  }

  const triggerView = () => autoClips.view()
  const sendsAdsEmail = () => !store.get('adsEmailTargetingOptOut')

  return {
    getClipCloudChoices: (userKey) => store.clipCloudChoices(isFilledText(userKey) ? userKey : ''),
    async setClipCloudChoices(userKey, choices) {
      // Without a user there is nobody to store the choices for, so the call ends before any
      // write.
      if (!isFilledText(userKey)) return store.clipCloudChoices('')
      const { autoDeleteLocal, autoImport, screenshotAutoImport, screenshotAutoDeleteLocal } = choices ?? {}
      // The first two choices become exactly true or false. The screenshot ones are left out of
      // the object unless they are booleans, so a page that doesn't send them doesn't switch them
      // off by accident here.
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
      // Told in both directions, with the stored state, unlike the window placement below, which
      // is undone only when its switch goes off.
      services.clippingSwitched(on)
      discord.refresh()
      voiceClip.refresh()
    }),
    getAutoClip: read('autoClipEnabled'),
    setAutoClip: turn('autoClipEnabled'),
    getVoiceClipOffered: () => voiceClip.isOffered,
    // Where voice clips aren't offered this is false whatever the file holds; the stored choice
    // itself stays untouched.
    getVoiceClip: () => voiceClip.isOffered && store.get('voiceClipEnabled'),
    // If not offered, answers false without writing. Otherwise a setter is made on the spot and
    // called with the page's value.
    setVoiceClip: (on) => voiceClip.isOffered && turn('voiceClipEnabled', voiceClip.refresh)(on),
    getVoiceClipStatus: () => voiceClip.status(),
    getAutoClipPauseDuringVod: read('autoClipPauseDuringVod'),
    setAutoClipPauseDuringVod: turn('autoClipPauseDuringVod'),
    async getAutoClipTriggers() {
      const refreshed = autoClips.refreshStatus().catch(() => undefined)
      // The delay caps the wait at 750 ms, and the catch above keeps a failed refresh from failing
      // the call. Either way the view is read afterwards, with whatever status is known by then.
      await Promise.race([refreshed, delay(STATUS_WAIT_MS)])
      return triggerView()
    },
    async setAutoClipTriggers(gameId, triggers) {
      // Reads and changes the stored map in one update. withTriggers returns nothing for an
      // invalid choice, and the empty patch then changes no setting.
      await store.update(({ autoClipTriggers = {} }) => {
        const changed = autoClips.withTriggers(autoClipTriggers, gameId, triggers)
        return changed ? { autoClipTriggers: changed } : {}
      })
      return triggerView()
    },
    async setAutoClipKillCount(gameId, count) {
      // Works like the triggers above: the count is judged by withKillCount, and a refused one
      // shows in the unchanged view.
      await store.update(({ autoClipKillCounts = {} }) => {
        const changed = autoClips.withKillCount(autoClipKillCounts, gameId, count)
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
          const others = mutedCaptureSounds.filter((muted) => muted !== sound)
          // With clipSaved muted, switching autoClip off stores both names, and switching
          // clipSaved on again leaves only autoClip.
          return { mutedCaptureSounds: on === true ? others : [...others, sound] }
        })
      return captureSounds()
    },
    getDiscordActivity: read('discordActivityEnabled'),
    setDiscordActivity: turn('discordActivityEnabled', () => discord.refresh()),
    getNowPlaying: read('nowPlayingEnabled'),
    setNowPlaying: turn('nowPlayingEnabled', () => nowPlaying.refresh()),
    getGameWindowPlacement: read('moveToSecondScreenInGame'),
    setGameWindowPlacement: turn('moveToSecondScreenInGame', (on) => {
      if (!on) services.undoWindowPlacement()
    }),
    getSessionReview: read('sessionReviewEnabled'),
    setSessionReview: turn('sessionReviewEnabled'),

    getClipLength: read('clipLengthSeconds'),
    setClipLength: choose('clipLengthSeconds', refreshClips),
    getCaptureHeight: read('captureHeight'),
    setCaptureHeight: choose('captureHeight', refreshClips),
    getVideoEncoder: read('videoEncoder'),
    setVideoEncoder: choose('videoEncoder'),
    listVideoEncoders: () => recorder()?.listVideoEncoders() ?? [],
    getVideoBitrate: read('videoBitrateKbps'),
    setVideoBitrate: choose('videoBitrateKbps'),

    openAdPrivacy: () => ads.openPrivacySettings(),
    getAdsEmailTargeting: sendsAdsEmail,
    async setAdsEmailTargeting(on) {
      // Stored as an opt-out, so only exactly true allows the address to be used. The check below
      // reads the stored value and clears the address once it is refused.
      await store.write({ adsEmailTargetingOptOut: on !== true })
      if (!sendsAdsEmail()) ads.clearUserEmail()
      return sendsAdsEmail()
    },

    getAutomaticUpdates: read('automaticUpdates'),
    setAutomaticUpdates: turn('automaticUpdates', services.reevaluateUpdates),
    getLaunchOnStartup: read('launchOnStartup'),
    setLaunchOnStartup: turn('launchOnStartup', applyLoginItem),
    getBackgroundRun: () => backgroundRun.isEnabled(),
    setBackgroundRun: (on) => backgroundRun.enable(on === true),

    getRecordMicrophone: read('recordMicrophoneAudio'),
    setRecordMicrophone: turn('recordMicrophoneAudio', refreshMicrophone),
    // This preference has no usual value, so the fallback makes sure that the page gets a string.
    getMicrophoneDevice: () => store.get('microphoneDeviceId') ?? '',
    async setMicrophoneDevice(deviceId) {
      await store.write({ microphoneDeviceId: isFilledText(deviceId) ? deviceId : '' })
      refreshMicrophone()
      return store.get('microphoneDeviceId') ?? ''
    },
    listMicrophones: () => recorder()?.listMicrophones() ?? [],

    getFacecamEnabled: read('facecamEnabled'),
    setFacecamEnabled: turn('facecamEnabled', camera.refresh),
    ensureCameraAccess: () => camera.ensureAccess(),
    getCameraAccess: () => camera.access(),
    openCameraPrivacySettings: () => camera.openPrivacySettings(),
    getFacecamFailing: () => camera.isFailing(),
    getFacecamDevice: read('facecamDeviceId'),
    async setFacecamDevice(deviceId, label) {
      const chosen = isFilledText(deviceId)
      // Both values are replaced together, so the label of an earlier camera can't remain beside a
      // new device.
      await store.write({
        facecamDeviceId: chosen ? deviceId : '',
        facecamDeviceLabel: chosen && isFilledText(label) ? label : '',
      })
      camera.refresh()
      return store.get('facecamDeviceId')
    },
    getFacecamLayout: read('facecamLayout'),
    async setFacecamLayout(layout) {
      // Normalized before it is written, with the function that the settings record also applies
      // when it reads a layout.
      await store.write({ facecamLayout: normalizeFacecamLayout(layout) })
      return store.get('facecamLayout')
    },
    chooseFacecamBorder: () => camera.chooseBorder(),
    facecamBorderPreview: (image) => camera.borderPreview(image),
    getFacecamOffset: () => store.facecamOffset(camera.recordingLabel()),
    async setFacecamOffset(offsetMs, label) {
      // A label from the page wins; otherwise the store picks one, given the camera that records
      // now. It is settled before the write so that the answer is about the camera whose offset
      // was just stored.
      const device = isFilledText(label) ? label : store.facecamOffset(camera.recordingLabel()).label
      await store.setFacecamOffset(offsetMs, device)
      return store.facecamOffset(device)
    },
    getFacecamSeparateTrack: read('facecamSeparateTrack'),
    async setFacecamSeparateTrack(on) {
      // Only an explicit no mixes the camera into the picture for good.
      await store.write({ facecamSeparateTrack: on !== false })
      return store.get('facecamSeparateTrack')
    },
  }
}
