import type { Handlers } from '../../../shared/bridge/define.ts'
import type { updater, UpdaterState } from '../../../shared/bridge/updater.ts'
import { defined, type Patch } from '../../../shared/defined.ts'
import { messageOf } from '../../../shared/message-of.ts'
import { isNewerVersion } from '../../../shared/version.ts'
import type { ReleaseFeed } from './release-feed.ts'
import type { Release } from './release.ts'

const FIRST_CHECK_MS = 15_000
const CHECK_MS = 6 * 3_600_000
const COUNTDOWN_STEPS = 10
const COUNTDOWN_STEP_MS = 1000
const HOLD_CHECK_MS = 5000
/** Long enough to read why the program is about to close. */
const INSTALLING_SHOWN_MS = 1200

/** What a required update waits for. */
export type InstallHold = NonNullable<UpdaterState['waitingFor']>

export interface UpdaterOptions {
  /** The version that runs. */
  version: string
  /** False for a program that nothing can be installed over, such as one that runs from its sources. */
  canUpdate: boolean
  feed: ReleaseFeed
  startInstaller: (path: string, options: { restart: boolean }) => Promise<void>
  automaticUpdates: () => boolean
  installHold: () => InstallHold | undefined
  /** Ends everything that holds a file of the program. */
  beforeInstall: () => Promise<void>
  exit: () => void
  send: (state: UpdaterState) => void
  isWindowVisible: () => boolean
  /** Asks whether to restart now. */
  offerRestart: (version: string) => Promise<boolean>
  /** Asks the player first if something would be lost. */
  mayEnd: () => Promise<boolean>
}

/**
 * Downloads new versions and installs them when the player asks or quits. Once the service no longer accepts this
 * version, it installs the new one by itself, after a countdown that waits for games and captures to end.
 */
export interface Updater {
  readonly handlers: Handlers<typeof updater>
  start(): void
  /** Something that a required update may wait for has changed. */
  reevaluate(): void
  /** The player quits: the moment for an update that is ready. */
  installAtQuit(): Promise<void>
}

type State = Pick<UpdaterState, 'status'> & Patch<Omit<UpdaterState, 'status' | 'current'>>

export function createUpdater(options: UpdaterOptions): Updater {
  const { version: current, canUpdate, feed } = options
  let state: State = { status: 'idle' }
  /** The newest release that was offered: the one on its way or ready. */
  let offered: Release | undefined
  let checking: Promise<Release | undefined> | undefined
  let download: AbortController | undefined
  /** Whether a damaged file was downloaded anew since the last check. */
  let isSecondDownload = false
  let stepTimer: NodeJS.Timeout | undefined
  let isForced = false
  let isLegalOpen = false

  const view = (): UpdaterState => ({ ...defined(state), current })
  const isOnItsWay = () => state.status !== 'idle' && state.status !== 'checking' && state.status !== 'error'

  function show(next: State) {
    state = next
    options.send(view())
  }

  function fail(error: unknown) {
    const message = messageOf(error)
    console.warn(`[updater] ${message}`)
    show(state.status === 'downloaded' ? { ...state, message } : { status: 'error', message })
  }

  async function lookForRelease() {
    if (!isOnItsWay()) show({ status: 'checking' })
    isSecondDownload = false
    try {
      const latest = await feed.latest()
      const isNew = isNewerVersion(latest.version, current)
      if (isNew) void fetchRelease(latest)
      else if (!isOnItsWay()) show({ status: 'idle' })
      return isNew ? latest : undefined
    } catch (error) {
      fail(error)
      throw error
    }
  }
  const check = () => (checking ??= lookForRelease().finally(() => (checking = undefined)))

  /** `message` says why it is downloaded again. */
  async function fetchRelease(release: Release, message?: string) {
    if (state.status === 'installing') return
    if (offered && isOnItsWay() && !isNewerVersion(release.version, offered.version)) return
    const { version } = release
    offered = release
    download?.abort()
    const { signal } = (download = new AbortController())
    show({ status: 'available', version, message })
    const onPercent = (percent: number) => {
      if (!signal.aborted && percent !== state.percent) show({ status: 'downloading', version, percent, message })
    }
    try {
      await feed.download(release, { signal, onPercent })
    } catch (error) {
      if (!signal.aborted) fail(error)
      return
    }
    if (signal.aborted) return
    show({ status: 'downloaded', version })
    if (!countDown()) await offerInstall(version)
  }

  /** Asks a player who cannot see the window, but never over a game: the question would take its keyboard. */
  async function offerInstall(version: string) {
    while (options.installHold() === 'game') await new Promise((over) => setTimeout(over, HOLD_CHECK_MS).unref())
    const isSettled = state.status !== 'downloaded' || state.version !== version || state.countdown !== undefined
    if (isSettled || options.isWindowVisible()) return
    if (await options.offerRestart(version)) void installForPlayer()
  }

  /** Takes one step of the countdown to a forced install. False when no install is forced. */
  function countDown(seconds = COUNTDOWN_STEPS): boolean {
    clearTimeout(stepTimer)
    if (state.status !== 'downloaded') return false
    const { version, message, countdown, waitingFor } = state
    const ready = { status: 'downloaded', version, message } as const
    if (!isForced || !options.automaticUpdates()) {
      if (countdown !== undefined || waitingFor) show(ready)
      return false
    }
    const hold = options.installHold() ?? (isLegalOpen ? 'terms' : undefined)
    if (hold) {
      if (hold !== waitingFor || countdown !== undefined) show({ ...ready, waitingFor: hold })
      stepTimer = setTimeout(countDown, HOLD_CHECK_MS)
    } else if (seconds === 0) {
      void install()
    } else {
      show({ ...ready, countdown: seconds })
      stepTimer = setTimeout(countDown, COUNTDOWN_STEP_MS, seconds - 1)
    }
    return true
  }

  function reevaluate() {
    if (state.countdown === undefined) countDown()
  }

  const installForPlayer = async () => state.status === 'downloaded' && (await options.mayEnd()) && install()

  async function install(): Promise<boolean> {
    if (state.status !== 'downloaded' || !offered) return false
    clearTimeout(stepTimer)
    show({ status: 'installing', version: offered.version })
    // Checked once more: the file may have been changed on the disk since the download.
    const file = await feed.fileOf(offered).catch(() => undefined)
    if (file === undefined) {
      fail(new Error(`the file of version ${offered.version} has changed since its download`))
      if (!isSecondDownload) void fetchRelease(offered, state.message)
      isSecondDownload = true
      return false
    }
    // The installer waits for this process to end. If it can't be started, the program goes on.
    try {
      await options.startInstaller(file, { restart: true })
    } catch (error) {
      show({ status: 'downloaded', version: offered.version })
      fail(new Error(`the installer did not start: ${messageOf(error)}`))
      return false
    }
    void giveWay()
    return true
  }

  async function giveWay() {
    const teardown = options.beforeInstall().catch((error: unknown) => {
      console.warn(`[updater] pre-install teardown failed: ${messageOf(error)}`)
    })
    await Promise.all([teardown, new Promise((shown) => setTimeout(shown, INSTALLING_SHOWN_MS))])
    options.exit()
  }

  const checkByItself = () =>
    void check().catch((error: unknown) => console.warn(`[updater] check failed: ${messageOf(error)}`))

  return {
    start() {
      if (!canUpdate) return
      setTimeout(checkByItself, FIRST_CHECK_MS).unref()
      setInterval(checkByItself, CHECK_MS).unref()
    },
    reevaluate,
    async installAtQuit() {
      if (state.status !== 'downloaded' || !offered) return
      const file = await feed.fileOf(offered).catch(() => undefined)
      if (file === undefined) return
      await options.startInstaller(file, { restart: false }).catch((error: unknown) => {
        console.warn(`[updater] the installer did not start: ${messageOf(error)}`)
      })
    },
    handlers: {
      getState: view,
      async check() {
        if (!canUpdate) return { status: 'unsupported', current }
        try {
          const found = await check()
          return found ? { status: 'available', current, version: found.version } : { status: 'up-to-date', current }
        } catch (error) {
          return { status: 'error', current, message: messageOf(error) }
        }
      },
      install: installForPlayer,
      setForced(forced) {
        if (isForced === (forced === true)) return
        isForced = forced === true
        countDown()
      },
      setLegalOpen(open) {
        isLegalOpen = open === true
        reevaluate()
      },
    },
  }
}
