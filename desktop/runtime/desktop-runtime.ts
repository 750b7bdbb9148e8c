/*
 * Assembles the desktop program around a browser process that is started on demand: a page server
 * and a bridge feed the windows, and dialogs, notices, secrets and system services are added
 * beside them. Whoever needs the browser goes through browser(), which shares one running process,
 * or starts another after the last has ended. The variables running, ends and isClosing link
 * browser(), start(), forget() and close(). A caller has to claim the instance first, because this
 * creates the temporary folder and, outside test runs, finds the tray's place.
 */
import { dirname, join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { LINK_SCHEME } from '../../shared/link-scheme.ts'
import { createDialogs } from './asking/dialogs.ts'
import { createNotices } from './asking/notices.ts'
import { createQuestions } from './asking/questions.ts'
import { createBridgeTransport } from './bridge/bridge-host.ts'
import { type BrowserProcess, startBrowser } from './browser/browser-process.ts'
import { display } from './browser/display-by-system.ts'
import { findBrowser } from './browser/find-browser.ts'
import { findFolders, keyFileFor, openTempFolder, tempFolderIn } from './folders.ts'
import type { ClientSource } from './pages/client-files.ts'
import { createPageServer, OWN_ORIGINS } from './pages/page-server.ts'
import type { AppIdentity, DesktopRuntime } from './runtime.ts'
import { createSingleInstance } from './single-instance.ts'
import { findDevicePrivacy } from './system/device-privacy.ts'
import { findFileManager } from './system/file-manager.ts'
import { checkedAddress, createProgramOpener } from './system/open-address.ts'
import { createSystemOpener } from './system/opener-by-system.ts'
import { findRegistration, HIDDEN_START } from './system/registration.ts'
import { createSecrets } from './system/secrets.ts'
import { findUserEncryption } from './system/user-encryption.ts'
import { createTestControl } from './test-control.ts'
import { findTrayPlace } from './tray/tray.ts'
import { openDesktop } from './windows/desktop.ts'
import { openUnseenPage } from './windows/unseen-page.ts'
import { createUnwrittenStorage } from './windows/unwritten-storage.ts'
import { createWindows } from './windows/windows.ts'

export interface DesktopRuntimeOptions {
  version: string
  /** The program's own files; "icons/icon.png" lies there. */
  applicationFolder: string
  client: ClientSource
  /** Origins outside that the pages may reach, such as "https://api.example.com" or "https://*.example.com". */
  allowedOrigins: readonly string[]
  build: { isStagingBuild: boolean; isOverwolfRuntime: boolean }
  /** Without it the page's object lacks the families of streams and recordings. */
  hasDesktopCapture: boolean
  developerTools: boolean
  /** False while the program runs from its sources. */
  packaged?: boolean
  /**
   * Each folder given here replaces the one found on the system; the others stay as found.
   */
  folders?: Partial<AppIdentity['folders']>
  /** Starts this program again; links and the user's sign-in to the machine do. */
  startCommand?: readonly string[]
  /** Lets tests look in and answer. */
  isTestRun?: boolean
}

/** A browser that crashes this often within this time isn't started again. */
const MANY_ENDS = 5
const MANY_ENDS_MS = 60_000
/** The desktop's panel may start after the programs that begin with a login. */
const LOGIN_MS = 10_000
/** How long the program's end waits for a browser that is still starting. */
const CLOSE_MS = 1000

/**
 * Keys are the device names listed per origin in OWN_ORIGINS, values the names that the DevTools
 * protocol uses for the same permissions.
 */
const DEVICE_PERMISSIONS = { camera: 'videoCapture', microphone: 'audioCapture' } as const

/**
 * Keeps the executable, Node's own flags and the script, but drops the arguments of this start:
 * "node --flag main.ts --x" gives node, --flag and main.ts.
 */
const ownCommand = () => [process.execPath, ...process.execArgv, ...process.argv.slice(1, 2)]

/** The desktop runtime on the system's own Chromium, Chrome or Edge. */
export async function createDesktopRuntime(options: DesktopRuntimeOptions): Promise<DesktopRuntime> {
  // An explicit false in the options wins over the environment variable, which counts only when
  // the option is left out.
  const { applicationFolder, developerTools, isTestRun = process.env['KESTOVA_QA'] === '1' } = options
  const ownFolders = { ...(await findFolders(applicationFolder)), ...options.folders }
  // Derived after the overrides, so the temporary folder lies below a replaced userData as well. A
  // temp among the options still wins, being spread last.
  const folders = { temp: tempFolderIn(ownFolders.userData), ...ownFolders }
  const executable = findBrowser()
  const startArguments = process.argv.slice(2)

  const pages = await createPageServer({ client: options.client, allowedOrigins: options.allowedOrigins })
  const desktop = await openDesktop()
  // Stays undefined until claim() has found it, and throughout a test run; createTray() then gives
  // undefined unless the test control makes the tray.
  let trayPlace: Awaited<ReturnType<typeof findTrayPlace>>
  const resultPath = '/__result/'
  const bridge = createBridgeTransport({
    origins: [...OWN_ORIGINS.keys()],
    resultPath,
    hasDesktopCapture: options.hasDesktopCapture,
    developerTools,
    constants: {
      isElectron: true,
      ...options.build,
      protocolScheme: LINK_SCHEME,
      platform: process.platform,
    },
  })
  pages.serve(resultPath, ({ path }) => bridge.takeLargeResult(path))

  const unwritten = createUnwrittenStorage(folders.userData)
  // Held from the first request for a browser until that one ends or fails to start, so it may
  // still be pending.
  let running: Promise<BrowserProcess> | undefined
  let browserProduct: string | undefined
  /** When the browser last ended by itself. */
  let ends: number[] = []
  // Never goes back to false: from then on browser() refuses, and forget() neither logs nor counts
  // the end.
  let isClosing = false

  async function start() {
    // Checked with each start instead of at creation, so that the runtime can be built on a
    // machine without a browser.
    if (!executable)
      throw new Error('it needs Chrome, Edge or Chromium, and found none. Install one, or name it in KESTOVA_BROWSER.')
    if (!(await display.isThere())) throw new Error('There is no display to open windows on')
    unwritten.begin()
    const browser = await startBrowser({
      executable,
      profileFolder: join(folders.userData, 'browser'),
      proxyPort: pages.port,
      openToTests: isTestRun,
      extraFlags: isTestRun ? (process.env['KESTOVA_BROWSER_FLAGS'] ?? '').split(' ').filter(Boolean) : [],
    })
    const { devtools } = browser
    browserProduct = browser.product
    // Registered before the awaits below, so that a browser ending during its setup is noticed
    // too.
    void forget(devtools.closed)
    // start() resolves only after all of this, so nobody gets a browser from browser() whose
    // permissions are unset or whose windows aren't watched yet.
    await Promise.all([
      // Refuses all permissions that aren't granted below. Otherwise the browser would ask the player.
      devtools.send('Browser.grantPermissions', { permissions: [] }),
      ...Array.from(OWN_ORIGINS, ([origin, devices]) =>
        devtools.send('Browser.grantPermissions', {
          permissions: ['clipboardSanitizedWrite', ...devices.map((device) => DEVICE_PERMISSIONS[device])],
          origin,
        }),
      ),
      windows.watch(browser),
    ])
    return browser
  }
  async function forget(ended: Promise<void>) {
    await ended
    running = undefined
    browserProduct = undefined
    if (isClosing) return
    console.warn('[runtime] the browser has ended')
    ends = [...ends, Date.now()].slice(-MANY_ENDS)
  }
  const browser = () => {
    if (isClosing) return Promise.reject(new Error('The program is closing'))
    // The list holds at most the last five ends, oldest first. With ends at 0, 10, 20, 30 and 40
    // seconds, requests are refused until second 60; after that the browser may start again.
    const [first = 0] = ends
    if (ends.length === MANY_ENDS && Date.now() - first < MANY_ENDS_MS) {
      return Promise.reject(new Error('The browser keeps ending'))
    }
    // Callers that come while a start is pending share its promise. A failed start is cleared, so
    // the next call tries afresh instead of getting the old error.
    running ??= start().catch((error: unknown) => {
      running = undefined
      throw error
    })
    return running
  }

  // The windows need browser(), and start() needs the windows. This works because start() reads
  // the variable only when it runs, which must not happen before this assignment.
  const windows = createWindows({
    browser,
    pages,
    bridge,
    unwritten,
    frames: desktop.frames,
    monitors: desktop.windows.monitors,
    developerTools,
    // Wrapped in a function because openExternal() uses constants that are assigned further down;
    // it may be called only once those exist.
    openExternal: (address) => void openExternal(address),
  })
  const testControl = isTestRun ? await createTestControl({ windows: windows.all, ask: bridge.ask }) : undefined

  // A program named in the environment comes first, even in a test run; next the test control,
  // under which nothing is opened; last the system's own way.
  const openerProgram = process.env['KESTOVA_OPENER']
  const openAddress = openerProgram
    ? createProgramOpener(openerProgram)
    : testControl
      ? async () => true // noted below; a test opens it itself
      : createSystemOpener({ browser: executable, profileFolder: join(folders.userData, 'outside-browser') })

  // Gives false for an address that the check turns down, before the test control or an opener
  // hears of it.
  async function openExternal(given: string) {
    const address = checkedAddress(given)
    if (address === undefined) return false
    testControl?.addressOpened(address)
    return openAddress(address)
  }

  const questions = createQuestions(pages, windows)
  const single = createSingleInstance(folders.userData, startArguments, applicationFolder)

  return {
    app: {
      version: options.version,
      locale: Intl.DateTimeFormat().resolvedOptions().locale,
      packaged: options.packaged ?? false,
      startArguments,
      folders,
    },
    instance: {
      ...single,
      // The claim must succeed before the temporary folder is opened, since that deletes its
      // sibling folders, among them one that a running instance still uses. A browser that fails
      // to start here doesn't fail the claim; a later call of browser() tries again.
      async claim() {
        if (!(await single.claim())) return false
        openTempFolder(folders.temp)
        // The browser takes longer than everything else, which starts beside it.
        if (executable) browser().catch(() => {})
        // A start with the hidden flag allows the panel ten seconds to appear; any other start
        // passes a wait of 0.
        if (!isTestRun) trayPlace = await findTrayPlace(startArguments.includes(HIDDEN_START) ? LOGIN_MS : 0)
        return true
      },
    },
    // Resolves with nothing when windows can be opened, and otherwise rejects with the reason.
    async canOpenWindows() {
      // Without any browser a test still has its own way to ask.
      if (executable || !testControl) await browser()
    },
    browserProduct: () => browserProduct,
    windows,
    openUnseenPage: async (path) => openUnseenPage(await browser(), pages, path),
    desktopWindows: desktop.windows,
    bridge,
    pages,
    dialogs: createDialogs({
      questions,
      places: { home: dirname(folders.videos), videos: folders.videos, pictures: folders.pictures },
      // Undefined while the main window is hidden or doesn't exist.
      parentBounds: () => windows.all().find(({ name, isVisible }) => name === 'main' && isVisible)?.bounds,
      onOpened: (dialog, closed) => testControl?.dialogOpened(dialog, closed),
    }),
    notices: createNotices({
      questions,
      displays: windows.displays,
      iconPath: join(applicationFolder, 'icons', 'icon.png'),
      ownOnly: isTestRun,
      onShown: (notice) => testControl?.noticeShown(notice),
    }),
    secrets: createSecrets({
      keyFile: keyFileFor(),
      userEncryption: await findUserEncryption(),
      isOff: isTestRun && process.env['KESTOVA_SECRETS'] === 'off',
    }),
    system: {
      openExternal,
      ...(await findFileManager()),
      ...(await findDevicePrivacy()),
      ...(await findRegistration(options.startCommand ?? ownCommand(), startArguments, folders.userData)),
    },
    createTray: (trayOptions) => (testControl ?? trayPlace)?.createTray(trayOptions),
    ...(testControl && { testControl }),
    // The flag comes first so that no new browser starts meanwhile. Without a browser the race
    // ends at once; with one still starting it ends after a second, and the rest goes on without
    // stopping it. The instance is released only after this, as the browser's profile lies in the
    // same user-data folder.
    async close() {
      isClosing = true
      const open = await Promise.race([running?.catch(() => undefined), delay(CLOSE_MS, undefined, { ref: false })])
      if (await open?.stop()) await unwritten.written()
      single.release()
      desktop.close()
      trayPlace?.close()
      testControl?.close()
      pages.close()
    },
  }
}
