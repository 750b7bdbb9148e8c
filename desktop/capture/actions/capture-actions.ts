/*
 * Turns hotkey presses and automatic requests into clips and screenshots by joining the clip flow,
 * the snip flow, the banners and the failure reports. A press enters through `run`, which asks for
 * a lock first and then either refuses or hands over to the matching flow. Both flows share one
 * `startReport`, one `tell` for banners and one `notify` for system notices, so settings and
 * logging apply to them alike. The recorder and the overlay are fetched through functions at each
 * use, since either may be absent at that moment.
 */
import type { HotkeyAction } from '../../../shared/bridge/hotkeys.ts'
import type { CaptureAction } from '../../../shared/bridge/shell.ts'
import { hasRoomFor } from '../../files/free-bytes.ts'
import type { FailureContext } from '../diagnostics/clip-diagnostics.ts'
import type { BannerQuery } from '../overlay/banner-query.ts'
import type { CaptureBanners } from '../overlay/capture-banners.ts'
import type { OverlayService } from '../overlay/overlay-service.ts'
import type { SnipOverlay } from '../overlay/snip-overlay.ts'
import type { RecorderService } from '../recorder/recorder-service.ts'
import type { RecorderSettings } from '../recorder/recorder-settings.ts'
import type { SystemTexts } from '../../texts/system-texts.ts'
import { createActionReports, type CaptureSource, type CaptureTrigger } from './action-report.ts'
import { createClipActions, type ClipActions, type ClipActionsOptions } from './clip-actions.ts'
import { isWorthReporting, readContext } from './clip-failure.ts'
import { createSnipActions, type SnipActionsOptions } from './snip-actions.ts'

export interface CaptureActionsOptions {
  recorder: () => RecorderService | undefined
  overlay: () => OverlayService | undefined
  sidecar: SnipActionsOptions['sidecar']
  banners: CaptureBanners
  snipOverlay: SnipOverlay
  settings: RecorderSettings & { get(name: 'showInGameBanner' | 'facecamEnabled'): boolean }
  jobs: ClipActionsOptions['jobs']
  startIntake: ClipActionsOptions['startIntake']
  saveScreenshot: SnipActionsOptions['save']
  clipsFolder: string
  /**
   * Asked for again at every disk check, so a folder changed between two screenshots is honoured.
   */
  screenshotsFolder(): string

  /** Shows a notice of the system. */
  notify(text: string): void
  texts: () => SystemTexts
  /** Counts a finished capture. */
  record(action: CaptureAction): void
  captureClipFailure(reason: string, detail: string | undefined, context: FailureContext): void
  /** Why the camera failed last. */
  facecamFailure?(): string | undefined

  /** Why nothing may be captured now, if that is so. */
  lockReason(): 'update' | 'offline' | undefined
  isInGame(): boolean
  isSignedIn(): boolean
  bringMainWindowForward(): void
}

/** All that the player, or the game, can ask to be captured. */
export interface CaptureActions {
  /** What a hotkey does. The spoken command is a "clip" too. */
  run(action: HotkeyAction, trigger: CaptureTrigger): Promise<void>
  takeAutomaticClip: ClipActions['takeAutomaticClip']
  /** A screenshot is being taken, or is open for the player to edit. */
  isBusy(): boolean
}

/**
 * The `satisfies` clause makes the compiler demand a source for every hotkey action, so a new
 * action cannot be added without deciding how it is reported.
 */
const sources = {
  capture: 'snip_hotkey',
  clip: 'clip_hotkey',
  quickSnip: 'quick_snip_hotkey',
} as const satisfies Record<HotkeyAction, CaptureSource>

export function createCaptureActions(options: CaptureActionsOptions): CaptureActions {
  const { recorder, overlay, sidecar, banners, snipOverlay, settings, texts, isInGame } = options
  const startReport = createActionReports({
    record: options.record,
    gameName: () => overlay()?.getActiveGameName(),
  })
  function notify(text: string) {
    console.log('[capture] told the player:', text)
    options.notify(text)
  }
  // The setting is read per banner, so a change applies from the next one. The promise is not
  // awaited, so a capture never waits for its banner.
  const tell = (banner: BannerQuery) => {
    if (settings.get('showInGameBanner')) void banners.show(banner)
  }

  // Two flags decide whether 'buffer-disarmed' is passed on. Outside a game, with the sidecar
  // available and the native state certain, it is dropped; if the sidecar is unavailable the
  // player counts as in a game and it is reported. 'nothing-seen' is dropped in every case.
  function reportFailure(reason: string, detail: string | undefined) {
    const isUncertain = recorder()?.isNativeStateUncertain() ?? false
    if (!isWorthReporting(reason, { isInGame: isInGame() || !sidecar.isAvailable(), isUncertain })) return
    // Values go in as functions, not results, so that `readContext` can catch a getter that throws
    // and lose only that entry instead of the whole report.
    const context = readContext({
      clipLengthSeconds: () => settings.get('clipLengthSeconds'),
      captureHeight: () => settings.get('captureHeight'),
      clippingEnabled: () => settings.get('clippingEnabled'),
      recordMicrophone: () => settings.get('recordMicrophoneAudio'),
      facecamEnabled: () => settings.get('facecamEnabled'),
      facecamFailure: () => options.facecamFailure?.(),
      bufferArmed: () => recorder()?.isBufferArmed(),
      game: () => overlay()?.getActiveGameName(),
      clipsFolder: () => options.clipsFolder,
    })
    options.captureClipFailure(reason, detail, context)
  }

  /** How large the settings let a clip become. */
  const clipBytes = () => (settings.get('clipLengthSeconds') * settings.get('videoBitrateKbps') * 1000) / 8

  const clips = createClipActions({
    recorder,
    jobs: options.jobs,
    startIntake: options.startIntake,
    // The estimate comes from settings, before any file exists: 30 s at 8000 kbps gives 30 * 8000
    // * 1000 / 8 = 30,000,000 bytes.
    isDiskFull: () => !hasRoomFor(clipBytes(), options.clipsFolder),
    tell,
    notify,
    texts,
    startReport,
    reportFailure,
  })
  const snips = createSnipActions({
    sidecar,
    overlay,
    snipOverlay,
    withoutBanners: banners.withoutBanners,
    save: options.saveScreenshot,
    isDiskFull: (bytes) => !hasRoomFor(bytes, options.screenshotsFolder()),
    isSignedIn: options.isSignedIn,
    hasScreenshotSound: () => !banners.isMuted('screenshotSaved'),
    tell,
    notify,
    texts,
    startReport,
  })
  // The keys must equal the hotkey action names, because `run` looks the function up by action.
  const actions = { capture: snips.snip, clip: clips.takeClip, quickSnip: snips.quickSnip }

  function refuse(action: HotkeyAction, trigger: CaptureTrigger, lock: 'update' | 'offline') {
    console.log(`[capture] ${action} is locked: ${lock}`)
    startReport(sources[action], trigger).failed(lock === 'update' ? 'update-required' : 'offline')
    // Goes to `banners` directly and not through `tell`, so the refusal does not depend on
    // `showInGameBanner`.
    void banners.show({ mode: 'capture-locked', reason: lock })
    if (!isInGame()) options.bringMainWindowForward()
  }

  return {
    async run(action, trigger) {
      const lock = options.lockReason()
      // The lock is read at each press. A refusal still files a failed report under the source of
      // the action, so locked presses are counted as failures of that hotkey.
      if (lock) refuse(action, trigger, lock)
      else await actions[action](trigger)
    },
    takeAutomaticClip: clips.takeAutomaticClip,
    isBusy: snips.isBusy,
  }
}
