/*
 * Runs the package log reader, the diagnosis, the relauncher and the watchdog on a fake clock, the
 * last two against a scripted package set. createWorld supplies the options that both of them
 * take, a write function that plays a new host log entry, and a count of relaunch calls. Console
 * lines land in output, which the tests read as the visible result. Log files and package folders
 * are real ones under the temporary directory.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createScriptedPackageSet } from '../../platform/scripted.ts'
import { diagnose } from './load-diagnosis.ts'
import { readPackageManagerState, readRun } from './package-manager-log.ts'
import { createPackageRelauncher } from './package-relauncher.ts'
import { startPackageWatchdog } from './package-watchdog.ts'

const STOPPED = '[owepm] package manager stopped by renderer'
const DAY = '2026-04-30-21-05-09'

let output: string[]
beforeEach(() => {
  vi.useFakeTimers()
  output = []
  // Only the first console argument is kept, so an error object passed after the text does not
  // show up in output.
  for (const level of ['log', 'warn'] as const)
    vi.spyOn(console, level).mockImplementation((line) => void output.push(String(line)))
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

function createWorld({ logsFolderPath = '' } = {}) {
  const packages = createScriptedPackageSet({}, { logsFolderPath })
  const listeners = new Set<(entry: { message: string }) => void>()
  const world = { isOnline: true }
  const options = {
    packages: packages.package,
    log: {
      snapshot: () => [],
      onEntry(listener: (entry: { message: string }) => void) {
        listeners.add(listener)
        return () => void listeners.delete(listener)
      },
    },
    // The flag is read at each check, so a test can switch the network on halfway through.
    isOnline: async () => world.isOnline,
  }
  const write = (message: string) => listeners.forEach((listener) => listener({ message }))
  return { packages, world, options, write, relaunches: () => packages.callsOf('relaunch').length }
}

const none = new Set<string>()
const all = new Set(['gep', 'overlay', 'recorder'])
// The rows also fix which cause wins: a renderer stop beats the disabled message in the same
// state, and that message beats packages that were not downloaded.
test.each([
  ['all-ready', { ready: all }, []],
  ['failed-to-initialize', { ready: new Set(['gep', 'overlay']), failed: new Set(['recorder']) }, ['recorder']],
  ['stalled-mid-load', { ready: new Set(['gep']), loading: new Set(['gep', 'overlay']) }, ['overlay', 'recorder']],
  ['verification-stopped', {}, [...all], { stop: 'offline', run: { notable: [], disabled: 'owepm disabled' } }],
  ['owepm-disabled', {}, [...all], { run: { notable: [], disabled: 'owepm disabled' }, packagesDownloaded: false }],
  ['awaiting-download', {}, [...all], { packagesDownloaded: false }],
  ['stalled-before-load', {}, [...all], { packagesDownloaded: true }],
])('packages that are missing: %s', (cause, progress, missing, { stop, ...state }: Record<string, unknown> = {}) => {
  const found = diagnose({ loading: none, ready: none, failed: none, ...progress }, stop as string | undefined, state)
  expect(found).toMatchObject({ cause, missing })
  for (const name of missing) expect(found.message).toContain(name)
})

// Without the banner the last run has seven entries. The last three are kept for their place, the
// WARN for its level and the disabled line for its wording, while the start line and 'quiet' drop
// out.
test('the log of the last start alone counts, with what explains it', () => {
  const lines = [
    `${DAY} - [ERROR] an older run`,
    `${DAY} - [INFO] [main] initializing v1.2.3`,
    `${DAY} - [INFO] ***** banner *****`,
    `${DAY} - [INFO] quiet`,
    `${DAY} - [INFO] owepm remotely disabled`,
    '   for this channel\r',
    `${DAY} - [WARN] ${'x'.repeat(400)}`,
    ...['one', 'two', 'three'].map((word) => `${DAY} - [INFO] ${word}`),
  ]
  const { notable, disabled } = readRun(lines.join('\n'))
  expect(disabled).toBe('owepm remotely disabled for this channel')
  expect(notable.map((line) => line.slice(DAY.length + 3, DAY.length + 20))).toEqual([
    '[INFO] owepm remo',
    '[WARN] xxxxxxxxxx',
    '[INFO] one',
    '[INFO] two',
    '[INFO] three',
  ])
  // Date, separator and level take 29 characters, which leaves room for 271 of the 400 x's.
  expect(notable[1]).toHaveLength(300)
})

test('the end of a long log is read, and packages are counted beside it', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'kestova-owpm-'))
  const logs = join(folder, 'logs')
  mkdirSync(logs)
  // Neither the log nor the packages folder exists yet: run is left out, while the missing folder
  // gives false.
  expect(await readPackageManagerState(logs)).toEqual({ packagesDownloaded: false })
  // Each entry is 34 bytes, so 10,000 of them make 340,000, well past the 65,536 that are read.
  // With no start line, all entries read count as one run, cut to the newest 20.
  const entry = `${DAY} - [ERROR] old\n`
  writeFileSync(join(logs, 'owpm.log'), `${entry.repeat(10_000)}${DAY} - [ERROR] the newest`)
  mkdirSync(join(folder, 'packages'))
  for (const name of all) writeFileSync(join(folder, 'packages', `${name}.owepk`), '')
  const { run, packagesDownloaded } = await readPackageManagerState(logs)
  expect([run?.notable.length, run?.notable.at(-1), packagesDownloaded]).toEqual([
    20,
    `${DAY} - [ERROR] the newest`,
    true,
  ])
  rmSync(folder, { recursive: true })
})

test('a manager that was stopped without a network is started anew once there is one', async () => {
  const { packages, world, options, write, relaunches } = createWorld()
  world.isOnline = false
  const relauncher = createPackageRelauncher(options)
  write(`[owpm] copied: ${STOPPED}`)
  expect(relauncher.rendererStopReason()).toBeUndefined()
  write(`${STOPPED} - offline`)
  expect(relauncher.rendererStopReason()).toBe('offline')
  // The checks fall at 15, 30 and 45 s, all offline, yet the notice is logged once.
  await vi.advanceTimersByTimeAsync(45_000)
  expect([relaunches(), output]).toEqual([
    0,
    ['[ow-packages] owepm stopped (offline) while offline — relaunching it once the network is back'],
  ])
  world.isOnline = true
  await vi.advanceTimersByTimeAsync(15_000)
  expect(relaunches()).toBe(1)
  packages.arrive('gep', undefined)
  expect(output.at(-1)).toBe('[ow-packages] package manager recovered after 1 relaunch')
  expect(relauncher.rendererStopReason()).toBeUndefined()
})

test('it is started anew three times, each later than the one before, and then no more', async () => {
  const { options, write, relaunches } = createWorld()
  createPackageRelauncher(options)
  for (const [index, waitMs] of [15_000, 30_000, 60_000].entries()) {
    // Each stop line schedules by the count so far, which gives the waits of 15, 30 and 60 s.
    write(STOPPED)
    await vi.advanceTimersByTimeAsync(waitMs - 1)
    expect(relaunches()).toBe(index)
    await vi.advanceTimersByTimeAsync(1)
    expect(relaunches()).toBe(index + 1)
  }
  write(STOPPED)
  await vi.advanceTimersByTimeAsync(600_000)
  expect(relaunches()).toBe(3)
  expect(output.at(-1)).toContain('(no reason given) after 3 relaunches — giving up')
})

test('a first download may take its time; when nothing has moved for minutes, the manager is started anew', async () => {
  const { options, relaunches } = createWorld({ logsFolderPath: join(tmpdir(), 'kestova-nothing', 'logs') })
  const watchdog = startPackageWatchdog(options)
  await vi.advanceTimersByTimeAsync(90_000)
  // The diagnosis reads real files, which the fake clock does not drive, so the test waits for its
  // message.
  await vi.waitFor(() => expect(output.at(-1)).toContain('has not downloaded them yet'))
  await vi.advanceTimersByTimeAsync(230_000)
  expect(relaunches()).toBe(0)
  // 230 and 25 s add up to 255: the 240 s download wait and then the 15 s delay before the first
  // relaunch.
  await vi.advanceTimersByTimeAsync(25_000)
  expect([relaunches(), output.at(-1)]).toEqual([
    1,
    '[ow-packages] relaunching the package manager (1/3) after: owepm downloaded nothing in 4 min',
  ])
  watchdog.stop()
})
