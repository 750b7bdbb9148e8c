import type { ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import type { TestView } from '../../desktop/runtime/test-control.ts'
import type { RequestMember } from '../../shared/bridge/define.ts'
import { until } from '../kestova.ts'
import { driveC, startNode, startWine, toWindows } from './wine.ts'

/** The built program on Windows: service and host. Most flows need no browser; a test then calls the host itself. */
export interface WindowsKestova {
  readonly serviceUrl: string
  /** The player's home folder, as a path of this machine. */
  readonly home: string
  log(): string
  /** Calls the host as the page would: `ask(media.trimClip, id, 1, 2)`. */
  // oxlint-disable-next-line typescript/no-explicit-any -- any request fits here
  ask<Call extends (...args: any[]) => unknown>(
    member: RequestMember<Call>,
    ...args: Parameters<Call>
  ): Promise<Awaited<ReturnType<Call>>>
  view(): Promise<TestView>
  /** Waits until `find` returns something. */
  seen<T>(find: (view: TestView) => T | undefined): Promise<T>
  /** Starts the program a second time, as a link does, and returns the exit code. */
  startAgain(...startArguments: string[]): Promise<number>
  /** Runs a command as Windows would for this player. */
  run(command: readonly string[]): void
  /** Presses Ctrl+C where the program was started, and waits for its end. */
  interrupt(): Promise<void>
  /** Quits from the tray, and starts again with the same folders. */
  restart(): Promise<void>
  stop(): Promise<void>
}

const SERVICE = 'Kestova service at '
const CONTROL = '[qa] control '
/** Wine may have to start all of Windows first. */
const START_MS = 80_000

export interface StartOptions {
  /** The name of the player's home folder, or a path of several folders. */
  player?: string
  /** Runs before the first start, to put files into the player's home folder. */
  prepare?: (home: string) => Promise<void>
  environment?: Record<string, string>
  /** Starts with the script that players use, which can be interrupted but takes seconds on Wine. */
  withScript?: boolean
}

export async function startOnWindows({
  player = 'player',
  prepare,
  environment: given,
  withScript = false,
}: StartOptions = {}): Promise<WindowsKestova> {
  const folder = mkdtempSync(join(driveC, 'kestova-'))
  const home = join(folder, player)
  mkdirSync(join(home, 'Temp'), { recursive: true })
  await prepare?.(home)
  const logFile = join(home, 'log.txt')
  const readLog = () => (existsSync(logFile) ? readFileSync(logFile, 'utf8') : '')

  const surroundings = (environment: Record<string, string>) => ({
    home: toWindows(home),
    output: logFile,
    environment: { KESTOVA_QA: '1', ...given, ...environment },
  })

  /** Waits for a line of output that begins with these words, and returns the rest of it. */
  async function told(words: string, from = 0) {
    const find = () =>
      readLog()
        .slice(from)
        .split(/\r?\n/)
        .slice(0, -1)
        .find((line) => line.startsWith(words))
        ?.slice(words.length)
    try {
      return await until(find, `"${words}"`, START_MS)
    } catch (error) {
      throw new Error(`Kestova did not start:\n${readLog()}`, { cause: error })
    }
  }

  const service = startNode(
    ['dist/program/standins/service/main.js'],
    surroundings({ KESTOVA_SERVICE_PORT: '0', KESTOVA_SERVICE_DATA: toWindows(join(home, 'service')) }),
  )
  const serviceUrl = await told(SERVICE)
  let host: ChildProcess
  let control = ''

  const hostFile = withScript ? 'scripts/start.mjs' : 'dist/program/desktop/main.js'
  const ofHost = surroundings({ KESTOVA_SERVICE_URL: serviceUrl })
  const startHost = (...args: string[]) => startNode([hostFile, ...args], ofHost)
  async function open() {
    const from = readLog().length
    host = startHost()
    control = await told(CONTROL, from)
    await until(async () => (await view()).tray, 'its icon in the tray') // by then, all that a page can call answers
  }

  const view = async () => (await (await fetch(`${control}/view`)).json()) as TestView
  async function post(path: string, body: unknown) {
    const response = await fetch(`${control}/${path}`, { method: 'POST', body: JSON.stringify(body) })
    return response.json() as Promise<unknown>
  }

  async function end(how: () => unknown) {
    if (host.exitCode !== null || host.signalCode !== null) return
    const gone = once(host, 'exit')
    await how()
    await gone
  }
  const quit = () => end(() => post('tray', 'Quit Kestova'))

  await open()
  return {
    serviceUrl,
    home,
    log: readLog,
    async ask({ channel }, ...args) {
      const { result, error } = (await post('bridge', { channel, args })) as { result?: unknown; error?: string }
      if (error !== undefined) throw new Error(error)
      return result as never
    },
    view,
    seen: (find) => until(async () => find(await view()), 'the host to show it'),
    async startAgain(...startArguments) {
      const [code] = (await once(startHost(...startArguments), 'exit')) as [number]
      return code
    },
    run: (command) => void startWine('wine', command, ofHost),
    interrupt: () => end(() => host.kill('SIGINT')),
    async restart() {
      await quit()
      await open()
    },
    async stop() {
      await quit()
      const serviceGone = once(service, 'exit')
      service.kill('SIGKILL')
      await serviceGone
      rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
    },
  }
}
