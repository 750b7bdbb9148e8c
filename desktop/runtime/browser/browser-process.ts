import { spawn } from 'node:child_process'
import { existsSync, mkdirSync, readlinkSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { setTimeout as delay } from 'node:timers/promises'
import { processGroups } from '../../processes/process-groups.ts'
import { createDevtools, type Devtools } from './devtools.ts'
import { display } from './display-by-system.ts'
import { profileFolderFor } from './find-browser.ts'
import { startAgain } from './second-start.ts'

export interface BrowserProcess {
  readonly pid: number
  /** Its name and version. */
  readonly product: string
  readonly devtools: Devtools
  /** Opens a window without tabs or address bar. It is tiny until it gets its place, so that nobody sees it empty. */
  openWindow(address: string): void
  /** False when it had to be killed, and so may not have written everything. */
  stop(): Promise<boolean>
}

export interface BrowserOptions {
  executable: string
  profileFolder: string
  /** Everything that the browser asks for goes through this local port. */
  proxyPort: number
  /** Lets test tools attach through the profile's DevToolsActivePort file. */
  openToTests: boolean
  /** Such as a test's camera that doesn't exist. */
  extraFlags?: readonly string[]
}

const START_ATTEMPTS = 5
const STOP_MS = 3000
/** Enough for a start from a slow disk. */
const ANSWER_MS = 30_000

const QUIET_FEATURES = [
  'Translate',
  'MediaRouter',
  'OptimizationHints',
  'AutofillServerCommunication',
  'LocalNetworkAccessChecks', // the pages' own host is a local address
  'HttpsUpgrades', // it would ask for each outside http address twice, and warn of it
]

const FLAGS = [
  '--no-first-run',
  '--no-default-browser-check',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-component-extensions-with-background-pages',
  '--disable-default-apps',
  '--disable-domain-reliability',
  '--disable-extensions', // a quarter of the browser's start
  '--disable-quic',
  '--noerrdialogs', // on a full disk the browser would show seven
  '--webrtc-ip-handling-policy=disable_non_proxied_udp', // WebRTC would otherwise bypass the proxy
  '--disable-sync',
  '--disable-search-engine-choice-screen',
  `--disable-features=${QUIET_FEATURES.join(',')}`,
  // A window behind the game draws nothing, but still has clips to list and events to answer.
  '--disable-renderer-backgrounding',
  '--disable-background-timer-throttling',
  '--autoplay-policy=no-user-gesture-required',
  '--password-store=basic',
  '--force-dark-mode', // what a window shows before its page does
]

/** What root needs: the sandbox cannot start there, and `--test-type` takes the warning about it off the windows. */
export const rootFlags = process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []

function prepareProfile(folder: string) {
  const preferences = join(folder, 'Default', 'Preferences')
  if (existsSync(preferences)) return
  mkdirSync(dirname(preferences), { recursive: true })
  const content = {
    // The system's own frame: the only one that can be taken off a window.
    browser: { custom_chrome_frame: false, has_seen_welcome_page: true },
    translate: { enabled: false },
    credentials_enable_service: false,
    profile: { password_manager_enabled: false },
    autofill: { profile_enabled: false, credit_card_enabled: false },
  }
  try {
    writeFileSync(preferences, JSON.stringify(content))
  } catch (error) {
    rmSync(preferences, { force: true }) // deletes a half-written file, or the next start would leave it as it is
    console.warn("[runtime] could not write the browser's preferences", error)
  }
}

/**
 * Linux distributions wrap the browser in a slow script. This finds the real program behind it, to open further windows
 * with.
 */
function realProgram(pid: number, executable: string) {
  try {
    const path = readlinkSync(`/proc/${pid}/exe`)
    return path.startsWith('/snap/') || !existsSync(path) ? executable : path
  } catch {
    return executable
  }
}

/** Starts the browser without a window. It ends by itself when this process does, because the pipe ends then. */
export async function startBrowser(given: BrowserOptions): Promise<BrowserProcess> {
  const options = { ...given, profileFolder: profileFolderFor(given.executable, given.profileFolder) }
  prepareProfile(options.profileFolder)
  for (let attempt = 1; ; attempt++) {
    const browser = await tryStart(options)
    if (browser) return browser
    // The browser of a run that was killed a moment ago may still be letting go of the profile.
    if (attempt === START_ATTEMPTS) throw new Error(`${options.executable} does not start`)
    await delay(300 * attempt)
  }
}

async function tryStart({ executable, profileFolder, proxyPort, openToTests, extraFlags = [] }: BrowserOptions) {
  const common = [`--user-data-dir=${profileFolder}`, ...rootFlags, ...display.browserFlags]
  const flags = [
    ...common,
    ...FLAGS,
    '--remote-debugging-pipe',
    ...(openToTests ? ['--remote-debugging-port=0'] : []),
    '--no-startup-window',
    '--window-size=1,1', // of every window that it opens; a second start's own wish for a size is not heard
    `--proxy-server=http://127.0.0.1:${proxyPort}`,
    '--proxy-bypass-list=<-loopback>',
    ...extraFlags,
  ]
  const child = spawn(executable, flags, {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
    detached: processGroups.needLeader, // Ctrl+C is for the host, which then closes the browser in order
  })
  const ended = new Promise<void>((resolve) => {
    child.once('exit', () => resolve())
    child.once('error', () => resolve())
  })
  const end = new AbortController()
  const kill = () => {
    end.abort()
    if (child.exitCode === null && child.signalCode === null) processGroups.kill(child)
  }
  process.once('exit', kill)
  void ended.finally(() => {
    process.off('exit', kill)
    end.abort()
  })

  const devtools = createDevtools(child.stdio[3] as Writable, child.stdio[4] as Readable)
  const answered = await Promise.race([
    devtools.send('Browser.getVersion').catch(() => undefined),
    delay(ANSWER_MS, 'late' as const, { ref: false }),
  ])
  if (typeof answered !== 'object' || child.pid === undefined) {
    kill()
    if (answered === 'late') throw new Error(`${executable} has started, but does not answer`)
    return undefined
  }

  const program = realProgram(child.pid, executable)
  return {
    pid: child.pid,
    product: answered.product,
    devtools,
    openWindow: (address) => void startAgain(program, profileFolder, [...common, `--app=${address}`], end.signal),
    async stop() {
      end.abort()
      await devtools.send('Browser.close').catch(() => {})
      const isInOrder = await Promise.race([ended.then(() => true), delay(STOP_MS, false, { ref: false })])
      kill()
      return isInOrder
    },
  } satisfies BrowserProcess
}
