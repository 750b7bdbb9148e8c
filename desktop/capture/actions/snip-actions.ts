/*
 * Takes screenshots, either to be edited in the snip overlay or to be kept at once. Both ways go
 * through `run`, which guards against overlapping presses, takes the picture, saves it, settles
 * the report and then lets a callback decide what the player sees. The picture comes from the
 * injected overlay if it can give one, otherwise from the sidecar, first of the game window and
 * then of the foreground. The set of running sources and the state of the snip overlay together
 * tell whether a screenshot is in progress.
 */
import type { ForegroundInfo, Frame } from '../../platform/sidecar-protocol.ts'
import type { BannerQuery } from '../overlay/banner-query.ts'
import type { OverlayService } from '../overlay/overlay-service.ts'
import type { SnipOverlay } from '../overlay/snip-overlay.ts'
import type { ForegroundWindow } from '../following/game-monitor.ts'
import { captureTargetFor, type WantedGame } from '../sidecar/window-info.ts'
import type { SystemTexts } from '../../texts/system-texts.ts'
import type { CaptureSource, CaptureTrigger, StartReport } from './action-report.ts'

/** A picture with what is known of where it was taken. */
interface Screenshot extends Frame {
  processName: string
  processPath?: string
  windowTitle: string
  isGame: boolean
  /**
   * Added by `takeScreenshot` after the picture is taken, and left out when the overlay knows no
   * active game.
   */
  overlayGameName?: string
  overlayGamePath?: string
}

export interface SnipActionsOptions {
  sidecar: {
    isAvailable(): boolean
    foreground(): Promise<ForegroundInfo>
    capture(target: 'foreground' | 'game', game?: WantedGame): Promise<Frame>
  }
  overlay: () => OverlayService | undefined
  snipOverlay: SnipOverlay
  /** Runs a task while no banner is shown, so that none gets into the picture. */
  withoutBanners<T>(task: () => Promise<T>): Promise<T>
  /** Nothing when the library could not keep it. */
  save(screenshot: Screenshot): Promise<{ id: string } | undefined>
  /** Whether so much would not fit on the disk. */
  isDiskFull(bytes: number): boolean
  isSignedIn(): boolean
  hasScreenshotSound(): boolean
  /** Shows a banner, when the player wants banners. */
  tell(banner: BannerQuery): void
  notify(text: string): void
  texts: () => Pick<SystemTexts, 'screenshot'>
  startReport: StartReport
}

export interface SnipActions {
  /** Takes a screenshot and lets the player crop, name and post it. */
  snip(trigger?: CaptureTrigger): Promise<void>
  /** Takes a screenshot and keeps it as it is. */
  quickSnip(trigger?: CaptureTrigger): Promise<void>
  /** A screenshot is being taken, or is open for the player to edit. */
  isBusy(): boolean
}

/**
 * Four characters carry three bytes, so 4,000,000 characters are taken as 3,000,000 bytes. Padding
 * can make this too high by two bytes at most, which does not matter for a disk check.
 */
const BYTES_PER_CHARACTER = 3 / 4 // of base 64

/**
 * Stands in when the foreground query fails. With `isGame` false, the overlay's own detection
 * alone decides whether a picture is taken.
 */
const NO_WINDOW: ForegroundWindow = { processName: '', title: '', isGame: false }

export function createSnipActions(options: SnipActionsOptions): SnipActions {
  const { sidecar, overlay, snipOverlay, save, tell, notify, texts } = options
  // Keyed by source, so a hotkey blocks its own repetition but not the other kind of screenshot.
  const running = new Set<CaptureSource>()
  const lacksRoom = ({ pngBase64 }: Frame) => options.isDiskFull(pngBase64.length * BYTES_PER_CHARACTER)

  // Tries the sources in order and returns the first picture obtained. Fields describing the
  // window are spread after the frame, so they win over equally named ones in it.
  async function takePicture(foreground: ForegroundWindow): Promise<Omit<Screenshot, 'overlayGameName'>> {
    const injected = await overlay()?.takeScreenshot()
    const game = overlay()?.getActiveGameProcess()
    if (injected) {
      const processPath = overlay()?.getActiveGamePath()
      // A picture from the overlay is of the game by definition, whatever window is in front, so
      // the foreground's details are not used here. An unknown executable becomes an empty name.
      const known = { processName: game?.executable ?? '', windowTitle: '', isGame: true }
      return { ...injected, ...known, ...(processPath && { processPath }) }
    }
    const { processName, processPath, title: windowTitle, isGame } = foreground
    const seen = { processName, windowTitle, isGame, ...(processPath && { processPath }) }
    const target = captureTargetFor(foreground, game)
    if (target.kind === 'game') {
      try {
        return { ...(await sidecar.capture('game', target)), ...seen }
      } catch (error) {
        // Only logged, so that control falls through to the foreground capture below. If that
        // fails too, the error reaches the catch in `run`.
        console.warn('[capture] game-window snip failed — falling back to foreground', error)
      }
    }
    return { ...(await sidecar.capture('foreground')), ...seen }
  }

  async function takeScreenshot(): Promise<Screenshot | undefined> {
    const foreground = await sidecar.foreground().catch((error: unknown) => {
      console.warn('[capture] foreground query failed', error)
      return NO_WINDOW
    })
    // Either sign of a game is enough. Without both, the result is undefined, which `run` reports
    // as 'not-in-game' and not as an error.
    if (!foreground.isGame && !overlay()?.isGameDetected()) return undefined
    // Just the capture runs inside, not the foreground query or the saving, so banners are held
    // back no longer than needed.
    const picture = await options.withoutBanners(() => takePicture(foreground))
    const [name, path] = [overlay()?.getActiveGameName(), overlay()?.getActiveGamePath()]
    return { ...picture, ...(name && { overlayGameName: name }), ...(path && { overlayGamePath: path }) }
  }

  /** Takes a screenshot and keeps it; `then` decides what the player sees of it. */
  async function run(
    source: CaptureSource,
    trigger: CaptureTrigger | undefined,
    then: (screenshot: Screenshot, saved: { id: string } | undefined) => Promise<void> | void,
    onFailed: (error: unknown) => void,
  ) {
    const isPossible = sidecar.isAvailable() || overlay()?.isGameInjected()
    // Such a press is dropped without a notice, and before a report is started, so it does not
    // count as a failure.
    if (!isPossible || running.has(source) || snipOverlay.isOpen()) return
    // Follows the check with no await between them, so two quick presses cannot both pass it.
    running.add(source)
    const report = options.startReport(source, trigger)
    try {
      const screenshot = await takeScreenshot()
      if (!screenshot) {
        report.failed('not-in-game')
        notify(texts().screenshot.notInGame)
        return
      }
      const saved = await save(screenshot)
      if (saved) report.saved()
      else report.failed('library-write-failed')
      // Runs even when nothing was saved, since the picture is still in memory and may be of use.
      // It is awaited, so the source stays in `running` until the callback is done.
      await then(screenshot, saved)
    } catch (error) {
      report.failed('snip-flow-threw')
      onFailed(error)
    } finally {
      // Must happen on every way out, the early return included, or this hotkey would stay
      // blocked.
      running.delete(source)
    }
  }

  return {
    snip: (trigger) =>
      run(
        'snip_hotkey',
        trigger,
        async (screenshot, saved) => {
          const { pngBase64, width, height } = screenshot
          const canPost = options.isSignedIn()
          if (!saved) {
            const { diskFull, diskFullCanPost, notKept, notKeptCanPost } = texts().screenshot
            if (lacksRoom(screenshot)) notify(canPost ? diskFullCanPost : diskFull)
            else notify(canPost ? notKeptCanPost : notKept)
            // The picture could be neither kept nor posted, so there is no point in opening the
            // editor.
            if (!canPost) return
          }
          const capture = { pngBase64, width, height, canPost, chime: options.hasScreenshotSound() }
          // The id is undefined for an unsaved picture, which the overlay then shows only for
          // posting.
          await snipOverlay.open(capture, saved?.id)
        },
        (error) => console.error('[capture] flow failed', error),
      ),
    quickSnip: (trigger) =>
      run(
        'quick_snip_hotkey',
        trigger,
        (screenshot, saved) => {
          tell({ mode: saved ? 'snip-taken' : 'snip-error' })
          const { saved: isSaved, diskFull, takenNotKept } = texts().screenshot
          if (saved) notify(isSaved)
          else notify(lacksRoom(screenshot) ? diskFull : takenNotKept)
        },
        (error) => {
          console.error('[capture] quick snip flow failed', error)
          tell({ mode: 'snip-error' })
          notify(texts().screenshot.notTaken)
        },
      ),
    // The overlay is asked as well, because it can be open while no source is running.
    isBusy: () => running.size > 0 || snipOverlay.isOpen(),
  }
}
