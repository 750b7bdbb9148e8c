/*
 * Lets a program on Wine use this machine's Chromium through a local server. A connection begins
 * with the arguments as JSON and a zero byte, and what follows belongs to the debugging pipe.
 * Depending on the arguments, `start` opens a browser and joins its pipes to the connection, or
 * hands a second start to `startAgain`.
 */
import { once } from 'node:events'
import { type AddressInfo, createServer, type Socket } from 'node:net'
import type { Readable, Writable } from 'node:stream'
import { rootFlags } from '../../desktop/runtime/browser/browser-process.ts'
import { display } from '../../desktop/runtime/browser/display-by-system.ts'
import { startAgain } from '../../desktop/runtime/browser/second-start.ts'
import { findTestBrowser } from '../browser.ts'
import { startBound } from '../display.ts'
import { browserForWindows, fromWindows, toWindows } from './wine.ts'

const PROFILE = '--user-data-dir='

/** This machine's Chromium, used by a program on Wine. */
export interface BrowserForWindows {
  /** The variables with which the program finds it. */
  environment: Record<string, string>
  close(): void
}

/** Starts Chromium whenever the program on Wine starts its `chrome.exe`. */
export async function openBrowserForWindows(): Promise<BrowserForWindows> {
  const chromium = findTestBrowser()
  let running = new AbortController()

  function start(program: Socket, given: readonly string[], firstWords: Buffer) {
    // The profile's folder arrives as a Windows path, which Chromium on this machine couldn't use.
    const profile = fromWindows(given.find((each) => each.startsWith(PROFILE))?.slice(PROFILE.length) ?? '')
    const others = given.filter((each) => !each.startsWith(PROFILE))
    const args = [PROFILE + profile, ...others, ...rootFlags, ...display.browserFlags]
    if (!args.includes('--remote-debugging-pipe')) {
      void startAgain(chromium, profile, args, running.signal).then(() => program.end())
      return
    }
    // Chromium reads its commands from descriptor 3 and writes its answers to descriptor 4.
    const browser = startBound(chromium, args, { stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'] })
    // `own` stays with this browser, while `running` moves on to the next one that is started.
    const own = (running = new AbortController())
    browser.once('exit', () => own.abort())
    const [input, output] = browser.stdio.slice(3) as [Writable, Readable]
    // An `error` event without a listener would end the whole process.
    for (const pipe of [input, output]) pipe.on('error', () => {})
    // These bytes came along with the arguments, so they must go in before the rest of the
    // connection.
    input.write(firstWords)
    program.on('close', () => input.destroy()).pipe(input)
    output.pipe(program)
  }

  const server = createServer((program) => {
    program.on('error', () => {})
    program.once('data', (data: Buffer) => {
      const end = data.indexOf(0)
      // `["--a"]`, a zero byte and `xyz` give the argument `--a` and the first words `xyz`.
      start(program, JSON.parse(data.toString('utf8', 0, end)) as string[], data.subarray(end + 1))
    })
  })
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  return {
    environment: {
      KESTOVA_BROWSER: toWindows(browserForWindows),
      KESTOVA_TEST_BROWSER_PORT: String((server.address() as AddressInfo).port),
    },
    close: () => void server.close(),
  }
}
