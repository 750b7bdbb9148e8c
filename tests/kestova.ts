import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, type Page } from 'playwright'
import type { TestView } from '../desktop/runtime/test-control.ts'
import type { ElectronApi } from '../shared/bridge/index.ts'
import { messageOf } from '../shared/message-of.ts'
import { startService, type ServiceOptions } from '../standins/service/service.ts'
import { findTestBrowser } from './browser.ts'
import { ensureDisplay } from './display.ts'

const PROJECT = join(import.meta.dirname, '..')
const PATIENCE_MS = 30_000

declare global {
  // The bridge's object, for what a test evaluates in the main window.
  var electronAPI: ElectronApi
}

/** The whole program: local service, host and main window, on free ports and in folders of its own. */
export interface Kestova {
  /** The page in the main window. After `restart`, this is the new one. */
  readonly page: Page
  readonly serviceUrl: string
  /** The player's home folder, with the clips, pictures and settings of this run. */
  readonly home: string
  readonly clipsFolder: string
  readonly userData: string
  readonly log: readonly string[]
  /** Open windows, questions and notices, and addresses that were handed to the system's browser. */
  view(): Promise<TestView>
  /** Waits until `find` returns something. */
  seen<T>(find: (view: TestView) => T | undefined): Promise<T>
  answer(dialogId: string, answer: number | readonly string[]): Promise<void>
  /** Clicks a notice of the system. */
  pressNotice(id: string): Promise<void>
  /** Chooses an entry of the tray icon's menu. */
  pressTray(label: string): Promise<void>
  /** Calls a test route of the local service, such as `disturb` or `notify`. */
  control(path: string, body?: object): Promise<unknown>
  /** Starts the program a second time, as a link does, and returns the exit code. */
  startAgain(...startArguments: string[]): Promise<number>
  /** Ends the host, with `kill` as a crash would, and starts it again with the same folders. */
  restart(options?: { kill?: boolean; meanwhile?: () => Promise<unknown> }): Promise<void>
  stop(): Promise<void>
}

export interface KestovaOptions {
  /** Runs before the first start, to put files into the player's home folder. */
  prepare?: (home: string) => Promise<void> | void
  environment?: Record<string, string>
  /** Shows the greetings of a fresh installation, which cover every page. */
  firstLaunch?: boolean
  service?: ServiceOptions
}

export async function until<T>(
  find: () => Promise<T | undefined> | T | undefined,
  what: string,
  patienceMs = PATIENCE_MS,
): Promise<T> {
  const end = Date.now() + patienceMs
  while (Date.now() < end) {
    const found = await find()
    if (found !== undefined) return found
    await new Promise((wait) => setTimeout(wait, 50))
  }
  throw new Error(`Waited in vain for ${what}`)
}

export const clipsFolderIn = (home: string) => join(home, 'Videos', 'Kestova', 'Clips')

/** The file in which the program's browser writes the port for tests. */
const portFileIn = (userData: string) => join(userData, 'browser', 'DevToolsActivePort')

/** Connects to the program with this folder, and returns the page in its main window. */
export async function openMainPage(userData: string): Promise<Page> {
  const portFile = portFileIn(userData)
  const port = await until(
    () => (existsSync(portFile) && readFileSync(portFile, 'utf8').split('\n')[0]) || undefined,
    'the browser to start',
  )
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`)
  const page = await until(
    () =>
      browser
        .contexts()
        .flatMap((context) => context.pages())
        .find((each) => new URL(each.url()).host === 'kestova.localhost' && !each.url().includes('/pages/')),
    'the main window',
  )
  await page.waitForLoadState()
  return page
}

export async function startKestova(options: KestovaOptions = {}): Promise<Kestova> {
  const hideDisplay = await ensureDisplay()
  const home = mkdtempSync(join(tmpdir(), 'kestova-home-'))
  const userData = join(home, 'user-data')
  await options.prepare?.(home)
  if (!options.firstLaunch) {
    mkdirSync(userData, { recursive: true })
    writeFileSync(join(userData, 'first-launch-reported'), '')
  }
  const service = await startService({
    port: 0,
    dataFolder: join(home, 'service'),
    controls: true,
    films: false,
    ...options.service,
  })
  const environment = {
    ...process.env,
    HOME: home,
    XDG_CONFIG_HOME: join(home, '.config'),
    XDG_DATA_HOME: join(home, '.local', 'share'),
    // Without one, the sound system makes a folder outside of this home for it, and leaves it there.
    XDG_RUNTIME_DIR: process.env['XDG_RUNTIME_DIR'] ?? home,
    KESTOVA_BROWSER: findTestBrowser(),
    KESTOVA_QA: '1',
    KESTOVA_USER_DATA: userData,
    KESTOVA_SERVICE_URL: service.url,
    ...options.environment,
  }
  const log: string[] = []
  let host: ChildProcess
  let page: Page
  let control = ''

  function startHost(startArguments: readonly string[] = []) {
    const child = spawn(process.execPath, ['--import', 'tsx', 'desktop/main.ts', ...startArguments], {
      cwd: PROJECT,
      env: environment,
      stdio: ['ignore', 'pipe', 'pipe', 'ipc'], // the host ends when this channel closes
    })
    for (const output of [child.stdout, child.stderr])
      output?.on('data', (data: Buffer) => log.push(...data.toString().split('\n').filter(Boolean)))
    return child
  }

  async function start() {
    const from = log.length
    rmSync(portFileIn(userData), { force: true })
    host = startHost()
    control = await until(
      () =>
        log
          .slice(from)
          .find((line) => line.startsWith('[qa] control '))
          ?.slice('[qa] control '.length),
      'the host to start',
    )
    page = await openMainPage(userData)
  }

  async function end(signal: NodeJS.Signals) {
    // After an update, for example, the host has ended by itself, and would never report another end.
    if (host.exitCode === null && host.signalCode === null) {
      const gone = once(host, 'exit')
      host.kill(signal)
      await gone
    }
    await page
      .context()
      .browser()
      ?.close()
      .catch(() => {})
  }

  const view = async () => (await (await fetch(`${control}/view`)).json()) as TestView
  try {
    await start()
  } catch (error) {
    throw new Error(`Kestova did not start: ${messageOf(error)}\n${log.join('\n')}`, { cause: error })
  }

  return {
    get page() {
      return page
    },
    serviceUrl: service.url,
    home,
    clipsFolder: clipsFolderIn(home),
    userData,
    log,
    view,
    seen: (find) => until(async () => find(await view()), 'the host to show it'),
    async answer(id, answer) {
      await fetch(`${control}/dialogs/${id}`, { method: 'POST', body: JSON.stringify(answer) })
    },
    async pressNotice(id) {
      await fetch(`${control}/notices/${id}`, { method: 'POST' })
    },
    async pressTray(label) {
      await fetch(`${control}/tray`, { method: 'POST', body: JSON.stringify(label) })
    },
    async control(path, body) {
      const response = await fetch(`${service.url}/__test/${path}`, {
        method: body ? 'POST' : 'GET',
        headers: { 'content-type': 'application/json' },
        ...(body && { body: JSON.stringify(body) }),
      })
      if (!response.ok) throw new Error(`The service's control ${path} answered ${response.status}`)
      return response.json().catch(() => undefined)
    },
    async startAgain(...startArguments) {
      const [code] = (await once(startHost(startArguments), 'exit')) as [number]
      return code
    },
    async restart({ kill = false, meanwhile } = {}) {
      await end(kill ? 'SIGKILL' : 'SIGTERM')
      await meanwhile?.()
      await start()
    },
    async stop() {
      await end('SIGTERM')
      await service.close()
      rmSync(home, { recursive: true, force: true, maxRetries: 5 })
      hideDisplay()
    },
  }
}
