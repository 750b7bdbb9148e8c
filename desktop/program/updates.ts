/*
 * Decides when the program may be replaced, and looks after the platform's ads, consent and
 * packages. The updater gets its releases from a feed, asks the install hold whether the moment
 * suits, and ends the program through the functions that the caller passes in. The end of a game
 * makes it judge anew. Making the part only wires this up; `start` brings up the watchdog, then
 * the consent offer, then the updater.
 */
import { join } from 'node:path'
import { updater } from '../../shared/bridge/updater.ts'
import { anyMediaJobRunning } from '../media/tool/run-process.ts'
import { createAdConsent } from '../shell/consent/ad-consent.ts'
import { createAds } from '../shell/consent/ads.ts'
import { createOnlineCheck, startPackageWatchdog } from '../shell/consent/package-watchdog.ts'
import { startService } from '../shell/start/start-service.ts'
import { createInstallHold } from '../shell/updates/install-hold.ts'
import { offerRestart } from '../shell/updates/offer-restart.ts'
import { createReleaseFeed } from '../shell/updates/release-feed.ts'
import { startInstaller } from '../shell/updates/start-installer.ts'
import { showUpdateSplash, UPDATED_START } from '../shell/updates/update-splash.ts'
import { createUpdater } from '../shell/updates/updater.ts'
import type { CaptionsPart } from './captions.ts'
import type { CapturePart } from './capture.ts'
import type { Host } from './host.ts'
import type { ObsPart } from './obs.ts'

/**
 * The ways to end the program, passed in because they reach across all parts, including those that
 * this one knows nothing of.
 */
interface Ending {
  /** Ends every service, so that the program can be replaced. */
  stopEverything(): Promise<void>
  /**
   * Stops no service itself, so `stopEverything` has to come first.
   */
  exit(): void
  /** Asks the player first if something would be lost. */
  mayEnd(): Promise<boolean>
  /** Players would miss what the end cuts off now. */
  isWorking(): boolean
}

/** What keeps the program itself in order: its updates, and the platform's packages and ads. */
export function createUpdatesPart(
  host: Host,
  capture: CapturePart,
  { transcriptions }: CaptionsPart,
  { isStreaming }: ObsPart,
  ending: Ending,
) {
  const { runtime, configuration, flags, settings, texts, mainWindow } = host
  const { app, bridge, dialogs, windows } = runtime
  const { packages, ads: platformAds } = capture.platform

  const ads = createAds({
    platform: platformAds,
    // The setting is an opt-out, hence the negation: targeting is allowed until the player
    // objects.
    isTargetingAllowed: () => !settings.get('adsEmailTargetingOptOut'),
  })
  const adConsent = createAdConsent({ platform: platformAds, windows, settings })
  const updates = createUpdater({
    version: app.version,
    canUpdate: configuration.releaseKey !== undefined,
    feed: createReleaseFeed({
      feedUrl: flags.releaseFeedUrl ?? configuration.releaseFeedUrl,
      publicKey: configuration.releaseKey ?? '',
      folder: join(app.folders.userData, 'updates'),
    }),
    startInstaller,
    automaticUpdates: () => settings.get('automaticUpdates'),
    installHold: createInstallHold({
      isPlaying: capture.following.gameWatch.isPlaying,
      // One running job is enough to count as work. The check covers work that the shell lists,
      // the capture, media jobs, transcriptions and a running stream, so a new kind of long work
      // has to be added here or be listed by the shell.
      isWorking: () =>
        ending.isWorking() || capture.isBusy() || anyMediaJobRunning() || transcriptions.isRunning() || isStreaming(),
      isConsentOpen: () => adConsent.isOpen,
    }),
    beforeInstall: ending.stopEverything,
    exit: ending.exit,
    send: (state) => bridge.send(updater.onState, state),
    // Without a window there is nothing to see, so a missing one counts as hidden.
    isWindowVisible: () => mainWindow.current?.isVisible ?? false,
    offerRestart: offerRestart(dialogs, texts),
    mayEnd: ending.mayEnd,
  })
  // Playing is one of the things the install hold asks about, so an update held back by a game
  // gets another chance when it exits.
  capture.following.onGameExited(updates.reevaluate)

  // Undefined until `start` has set it. The stop step therefore uses `?.` and does nothing if the
  // end comes earlier.
  let packageWatchdog: ReturnType<typeof startPackageWatchdog> | undefined

  async function start() {
    packageWatchdog = await startService('[ow-packages] failed to start the package watchdog', () =>
      startPackageWatchdog({
        packages,
        log: capture.logRing,
        isOnline: createOnlineCheck(configuration.packageServerUrl),
      }),
    )
    // Not awaited, so that the updater starts without waiting for the player's answer.
    void adConsent.offer()
    updates.start()
    // Only a start that carries this argument shows the splash; an ordinary start goes without.
    if (app.startArguments.includes(UPDATED_START))
      void startService('[updater] the splash could not be shown', () => showUpdateSplash(windows, app.version))
  }

  return {
    ads,
    reevaluate: updates.reevaluate,
    installAtQuit: updates.installAtQuit,
    start,
    stops: { packageWatchdog: () => packageWatchdog?.stop() },
    handlers: { ads: ads.handlers, cmpAPI: adConsent.handlers, updater: updates.handlers },
  }
}
