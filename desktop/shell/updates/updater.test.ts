/*
 * Drives the updater through its handlers and a faked clock, without network, disk or a real
 * installer. `createTestUpdater` wires the updater's options to a `world` object that is read at
 * the moment of the call, so a test can change an answer halfway. The states sent and the deeds
 * done are recorded there in order. Checks, countdowns and waits go on when a test advances the
 * clock; advancing by 0 ms lets a download that was started in the background finish.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { UpdaterState } from '../../../shared/bridge/updater.ts'
import type { Release } from './release.ts'
import { createUpdater, type InstallHold } from './updater.ts'

/**
 * The fake feed looks at neither size nor hash, so just the version matters.
 */
const release = (version: string): Release => ({ version, platform: 'linux', file: 'setup', size: 1, sha512: '' })

const refuse = async () => Promise.reject(new Error('refused: not signed'))

// The clock must be faked before an updater is made, because `start` sets its timers at once.
// Failures are logged with `console.warn`, which is muted here.
beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

function createTestUpdater({ canUpdate = true } = {}) {
  const world = {
    latest: async () => release('2.0'),
    download: async () => {},
    file: 'setup' as string | undefined,
    canStartInstaller: true,
    hold: undefined as InstallHold | undefined,
    isWindowVisible: true,
    mayEnd: true,
    states: [] as UpdaterState[],
    /** What was done to replace the program, in order. */
    deeds: [] as string[],
  }
  const updater = createUpdater({
    version: '1.0',
    canUpdate,
    feed: {
      // Wrapped in functions, so that a `latest` or `download` replaced later, or spied on, is the
      // one that gets called.
      latest: () => world.latest(),
      download: () => world.download(),
      fileOf: async () => world.file,
    },
    async startInstaller(path, { restart }) {
      if (!world.canStartInstaller) throw new Error('not executable')
      world.deeds.push(`${path}${restart ? ' and restart' : ''}`)
    },
    automaticUpdates: () => true,
    installHold: () => world.hold,
    beforeInstall: async () => void world.deeds.push('stop'),
    exit: () => world.deeds.push('exit'),
    send: (state) => world.states.push(state),
    isWindowVisible: () => world.isWindowVisible,
    // `push` returns the new length, which is above 0: the player is recorded as asked and says
    // yes.
    offerRestart: async (version) => world.deeds.push(`offer ${version}`) > 0,
    mayEnd: async () => world.mayEnd,
  })
  updater.start()
  return { updater, world, state: () => updater.handlers.getState() as UpdaterState }
}

test('an update is looked for after 15 s and every 6 hours, fetched, and installed once asked', async () => {
  const { updater, world, state } = createTestUpdater()
  // The same version as the running one is not newer, so the state returns to idle.
  world.latest = async () => release('1.0')
  await vi.advanceTimersByTimeAsync(15_000)
  expect(world.states.map(({ status }) => status)).toEqual(['checking', 'idle'])
  world.latest = async () => release('1.0.1')
  await vi.advanceTimersByTimeAsync(6 * 3_600_000)
  expect(state()).toEqual({ status: 'downloaded', version: '1.0.1', current: '1.0' })

  world.mayEnd = false
  expect([await updater.handlers.install(), world.deeds]).toEqual([false, []])
  world.mayEnd = true
  expect(await updater.handlers.install()).toBe(true)
  // The notice stays for 1200 ms. One millisecond earlier the installer has started and the
  // teardown has run, but the program hasn't ended.
  await vi.advanceTimersByTimeAsync(1199)
  expect([state(), world.deeds]).toEqual([
    { status: 'installing', version: '1.0.1', current: '1.0' },
    ['setup and restart', 'stop'],
  ])
  await vi.advanceTimersByTimeAsync(1)
  expect(world.deeds).toEqual(['setup and restart', 'stop', 'exit'])
})

test('a required update counts down from 10, but not while the player is busy', async () => {
  const { updater, world, state } = createTestUpdater()
  world.hold = 'game'
  // Nothing is downloaded yet, so this just sets the flag. It takes effect when the download ends.
  await updater.handlers.setForced(true)
  await vi.advanceTimersByTimeAsync(15_000)
  expect(state()).toMatchObject({ status: 'downloaded', waitingFor: 'game' })

  world.hold = undefined
  // Opening or closing the terms looks at the hold again at once, without waiting for the 5 s
  // check.
  await updater.handlers.setLegalOpen(true)
  expect(state()).toMatchObject({ waitingFor: 'terms' })
  await updater.handlers.setLegalOpen(false)
  expect(state()).toEqual({ status: 'downloaded', version: '2.0', countdown: 10, current: '1.0' })
  await vi.advanceTimersByTimeAsync(4000)
  expect(state().countdown).toBe(6)

  // The next step finds the hold and drops the countdown. The check 5 s later starts again from
  // 10, not from 6.
  world.hold = 'busy'
  await vi.advanceTimersByTimeAsync(1000)
  expect(state()).toEqual({ status: 'downloaded', version: '2.0', waitingFor: 'busy', current: '1.0' })
  world.hold = undefined
  await vi.advanceTimersByTimeAsync(5000)
  expect(state().countdown).toBe(10)

  await updater.handlers.setForced(false)
  await vi.advanceTimersByTimeAsync(20_000)
  expect([state(), world.deeds]).toEqual([{ status: 'downloaded', version: '2.0', current: '1.0' }, []])
  await updater.handlers.setForced(true)
  // 10 is shown at once, ten steps of 1 s lead to the install, and the notice takes another 1.2 s.
  await vi.advanceTimersByTimeAsync(11_200)
  expect(world.deeds).toEqual(['setup and restart', 'stop', 'exit'])
})

test('while one release is on its way, only a newer one takes its place', async () => {
  const { updater, world, state } = createTestUpdater()
  const downloads: string[] = []
  // This download doesn't end, so its release stays on its way. The version is noted from the
  // state, which is shown before the download begins.
  world.download = () => new Promise(() => downloads.push(state().version ?? ''))
  for (const version of ['2.0', '1.5', '2.0', '2.1']) {
    world.latest = async () => release(version)
    // 1.5 is newer than the running 1.0, so the check reports it, but it isn't newer than the 2.0
    // on its way and isn't fetched.
    expect(await updater.handlers.check()).toEqual({ status: 'available', current: '1.0', version })
  }
  expect(downloads).toEqual(['2.0', '2.1'])
})

test('a failure is shown, and leaves an update that is ready as it is', async () => {
  const { updater, world, state } = createTestUpdater()
  const latest = world.latest
  world.latest = refuse
  const failed = { status: 'error', current: '1.0', message: 'refused: not signed' }
  expect([await updater.handlers.check(), state()]).toEqual([failed, failed])
  expect(await updater.handlers.install()).toBe(false)

  world.latest = latest
  await updater.handlers.check()
  // The check answers without waiting for the download, which finishes here.
  await vi.advanceTimersByTimeAsync(0)
  world.latest = refuse
  await updater.handlers.check()
  expect(state()).toEqual({ ...failed, status: 'downloaded', version: '2.0' })
})

test('out of sight and in no game the player is asked, and a file that has changed since is fetched again once', async () => {
  const { updater, world, state } = createTestUpdater()
  world.isWindowVisible = false
  world.hold = 'game'
  await updater.handlers.check()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(world.deeds).toEqual([])

  // Once the game is over, the first accepted offer finds the file gone and fetches it again. The
  // second finds the same and stops with an error, so there are two offers but one new download.
  world.file = undefined
  const download = vi.spyOn(world, 'download')
  world.hold = undefined
  await vi.advanceTimersByTimeAsync(5000)
  expect([world.deeds, download.mock.calls.length]).toEqual([['offer 2.0', 'offer 2.0'], 1])
  const failed = { message: expect.stringContaining('changed') }
  expect(world.states).toContainEqual({ status: 'available', version: '2.0', current: '1.0', ...failed })
  expect(state()).toMatchObject({ status: 'error', ...failed })

  // The next regular check allows a fresh attempt, which now runs through to the exit.
  world.file = 'setup'
  await vi.advanceTimersByTimeAsync(6 * 3_600_000)
  expect([download.mock.calls.length, world.deeds.at(-1)]).toEqual([2, 'exit'])
})

test('where the installer cannot be started, the program goes on and offers it again', async () => {
  const { updater, world, state } = createTestUpdater()
  world.canStartInstaller = false
  await updater.handlers.check()
  await vi.advanceTimersByTimeAsync(0)
  expect(await updater.handlers.install()).toBe(false)
  await vi.advanceTimersByTimeAsync(5000)
  // Neither teardown nor exit may happen before the installer has started.
  expect(world.deeds).toEqual([])
  expect(state()).toMatchObject({ status: 'downloaded', message: expect.stringContaining('not executable') })
})

test('an update that is ready is installed when the player quits', async () => {
  const { updater, world } = createTestUpdater()
  // Nothing is ready yet, so this call adds no deed.
  await updater.installAtQuit()
  await updater.handlers.check()
  await vi.advanceTimersByTimeAsync(0)
  await updater.installAtQuit()
  expect(world.deeds).toEqual(['setup'])
})

test('a program that runs from its sources takes no updates', async () => {
  const { updater, world } = createTestUpdater({ canUpdate: false })
  await vi.advanceTimersByTimeAsync(60_000)
  expect([await updater.handlers.check(), world.states]).toEqual([{ status: 'unsupported', current: '1.0' }, []])
})
