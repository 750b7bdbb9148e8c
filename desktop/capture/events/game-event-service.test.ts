/*
 * Runs the game event service and its feature requests against scripted packages, with no real
 * game or platform. Most tests go through the start helper, which gives back the service and short
 * ways to emit package events. Each test has its own temporary folder as user data, so the files
 * that diagnostics write can be read back. The feature tests call requireGepFeatures directly and
 * pass their own wait, so that retries take no real time.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { GameEventPackage } from '../../platform/game-platform.ts'
import { parseGepRecording } from '../../platform/recorded-match.ts'
import { createScriptedGameEvents, createScriptedPackageSet } from '../../platform/scripted.ts'
import { requireGepFeatures } from './feature-registration.ts'
import { startGepService, type GepListeners } from './game-event-service.ts'
import { watchPackageEvents } from './package-versions.ts'
import type { GameFilter } from './moment-ring.ts'
import type { GepSessionRecord } from './session-tracker.ts'

let folder: string
beforeEach(() => void (folder = mkdtempSync(join(tmpdir(), 'kestova-game-events-'))))
// Restores the environment switches and console spies as well as the disk, because a switch left
// on would make the next test's service write files.
afterEach(() => {
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
  rmSync(folder, { recursive: true, force: true })
})

/**
 * Listeners and the scripted package can be replaced by each test. The build counts as packaged
 * and not as staging, which is what the replay test relies on.
 */
function start({
  gep = createScriptedGameEvents().package,
  ...listeners
}: GepListeners & { gep?: GameEventPackage; findPlayedGame?: () => GameFilter } = {}) {
  const set = createScriptedPackageSet()
  const service = startGepService({
    ...listeners,
    packages: set.package,
    leastKills: () => 3,
    versions: watchPackageEvents(set.package),
    userData: folder,
    appVersion: '1.0.0',
    isPackaged: true,
    isStagingChannel: () => false,
  })
  // The package arrives after the service has started. The version given here is the one that the
  // session summary is expected to carry.
  set.arrive('gep', gep, '2.3.4')
  const send = (name: string, ...details: unknown[]) => gep.emit(name, {}, ...details)
  return {
    service,
    send,
    detect: (gameId: number) => gep.emit('game-detected', { enable() {} }, gameId, 'Some game'),
    info: (gameId: number, category: string, key: string, value: unknown) =>
      send('new-info-update', gameId, { category, key, value }),
  }
}

test('of two running games only the one that is played has its moments in clips', async () => {
  const moments: string[] = []
  let played = '22730'
  const { service, detect, send } = start({
    onMoment: (owGameId) => moments.push(owGameId),
    findPlayedGame: () => (owGameId) => owGameId === played,
  })
  // 4688 is detected last, so without a filter it would be the current session. The filter has to
  // bring back 22730 and hide the other game's kill.
  for (const gameId of [22_730, 4688]) {
    detect(gameId)
    send('new-game-event', gameId, { feature: 'kill', key: 'kill', value: 1 })
  }
  const clip = async () => [
    service?.currentSession(service.playedGame())?.owGameId,
    (await service?.collectClipMoments(0, Date.now(), service.playedGame()))?.length,
  ]
  expect([await clip(), moments]).toEqual([['22730', 1], ['22730']])
  // The filter now matches no running game. The recorded kill is still within the window, yet it
  // must not be counted.
  played = 'none of them'
  expect(await clip()).toEqual([undefined, 0])
})

test('a game session runs from the detection to the exit, and ends with its figures', () => {
  const sessions: GepSessionRecord[] = []
  const { service, detect, info, send } = start({ onSessionSummary: (session) => sessions.push(session) })
  detect(4688)
  expect(service?.currentSession()).toMatchObject({ owGameId: '4688' })
  // The spaces are deliberate: the id is trimmed before it is checked.
  info(4688, 'match_info', 'universe_id', ' 123456 ')
  expect(service?.currentUgc()).toEqual({ platform: 'ROBLOX', platformExperienceId: '123456' })
  send('new-game-event', 4688, { feature: 'kill', key: 'kill', value: 1 })
  // A bare string has no scope or key, so it raises the unparsed figure and not the events figure.
  send('new-game-event', 4688, 'no payload')
  send('error', 4688, 'lost')
  detect(5426) // its events are left alone
  // The exit of an ignored game must neither end the other session nor produce a summary, which is
  // why just two summaries are expected below.
  send('game-exit', 5426)
  expect(service?.currentSession()?.owGameId).toBe('4688')
  send('game-exit', 4688)
  expect(service?.currentSession()).toBeUndefined()
  expect(service?.currentUgc()).toBeUndefined()
  // This game was never detected. It still gets a summary of its own, with no figures gathered.
  send('elevated-privileges-required', 22_730)
  expect(sessions).toMatchObject([
    {
      owGameId: '4688',
      game: 'Some game',
      gepVersion: '2.3.4',
      events: 1,
      infos: 1,
      unparsed: 1,
      errors: 1,
      moments: { kill: 1 },
      elevated: false,
    },
    { owGameId: '22730', elevated: true, features: 'unknown' },
  ])
  service?.stop()
})

/**
 * Paths relative to the folder, subfolders included, of files whose names contain .nd or .lo; the
 * directories themselves are left out.
 */
const names = () => readdirSync(folder, { recursive: true, encoding: 'utf8' }).filter((name) => /\.(nd|lo)/.test(name))

test('what players write to each other and their secrets reach neither the log nor the files', async () => {
  // All three files are switched on, so that each way to the disk is checked in one run.
  for (const name of ['RECORD', 'TRACE', 'SHAPE_DUMP']) vi.stubEnv(`KESTOVA_GEP_${name}`, '1')
  const log = vi.spyOn(console, 'log').mockImplementation(() => {})
  const { service, detect, info, send } = start()
  detect(22_730)
  info(22_730, 'chat', 'last_line', 'hello-friend')
  // The capital letter checks that a scope is withheld however it is written. With the chat line
  // it makes the two skipped arrivals; the two infos about the player make the two that are
  // recorded.
  info(22_730, 'Party', 'members', ['Kim-of-the-party'])
  info(22_730, 'me', 'auth_token', 'abc-secret')
  info(22_730, 'me', 'name', 'Robin')
  send('game-exit', 22_730)
  service?.stop()

  const read = (part: string) => readFileSync(join(folder, names().find((name) => name.includes(part)) ?? ''), 'utf8')
  // The files are written through streams, so their last lines may reach the disk after stop() has
  // returned. The block is repeated until they are there.
  await vi.waitFor(() => {
    expect(read('gep-trace')).toContain('"kind":"closed"')
    expect(read('gep-shapes')).toContain('"kind":"summary"')
    expect(read('gep-recording-')).toContain('"kind":"closed","arrivals":2,"skipped":2')
    expect(read('gep-events')).toContain("the package emitted 4 event/info update(s); Kestova's listeners received 4")
  })
  // Console output and file contents are searched as one text, so a leak in either place fails the
  // test. The positive checks come first: they show that lines were written at all.
  const everything = [...log.mock.calls.map((line) => line.join(' ')), ...names().map(read)].join('\n')
  expect(everything).toContain('[gep] info chat\n')
  expect(everything).toContain('[chat — payload withheld]')
  expect(everything).toContain('Robin')
  expect(everything).not.toMatch(/hello-friend|Kim-of-the-party|abc-secret/)
  // The recording has to stay readable for the parser that replays use, even after redaction.
  expect(parseGepRecording(read('gep-recording-')).map(({ kind }) => kind)).toContain('game-detected')
})

test('a recording is replayed in development only', () => {
  // The file does not exist. The expected warning is nevertheless the one about the build, since
  // that check comes before the file is read.
  vi.stubEnv('KESTOVA_GEP_REPLAY', join(folder, 'missing.ndjson'))
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  start().service?.stop()
  expect(warn).toHaveBeenCalledWith('[gep] KESTOVA_GEP_REPLAY is ignored in a production build')
})

// Each row gives a game, the features that the package offers, the waits expected between attempts
// and the outcome. The stranger has four waits because no wait follows the fifth and last attempt.
test.each([
  [
    'leaves out what is private',
    '22730',
    ['chat', 'match_info'],
    [],
    { status: 'registered', features: ['match_info'] },
  ],
  [
    'falls back on what is known',
    '21634',
    ['party'],
    [],
    { status: 'registered', features: ['match_info', 'game_info'] },
  ],
  ['asks nothing of a game without features', '9898', [], [], { status: 'nothing-to-require' }],
  ['gives up on a stranger', '1', [], [2000, 2000, 2000, 2000], { status: 'nothing-to-require' }],
])('the request for features %s', async (_, owGameId, offered, waits, outcome) => {
  const waited: number[] = []
  const result = await requireGepFeatures(createScriptedGameEvents({ features: offered }).package, {
    gameId: Number(owGameId),
    isCancelled: () => false,
    // Notes the length of each wait and returns at once.
    wait: async (ms) => waited.push(ms),
  })
  expect(result).toEqual({ ...outcome, failedAttempts: 0 })
  expect(waited).toEqual(waits)
})

test('a refused request for features is repeated until it works, fails for good or is no longer wanted', async () => {
  const refuse = { refuse: new Error('not yet') }
  const ask = (refusals: number, giveUpAfter = Infinity) => {
    // The script refuses the given number of times and then works. Nine refusals are more than the
    // five attempts allowed, so the final 'work' is never reached.
    const script = { setRequiredFeatures: [...Array.from({ length: refusals }, () => refuse), 'work' as const] }
    let waits = 0
    return requireGepFeatures(createScriptedGameEvents({ features: ['kill'], script }).package, {
      gameId: 22_730,
      // Cancels after a number of waits. With two, the first two attempts fail, each is followed
      // by a wait, and the third does not begin.
      isCancelled: () => waits >= giveUpAfter,
      wait: async () => void (waits += 1),
      warn() {},
    })
  }
  expect(await ask(2)).toEqual({ status: 'registered', features: ['kill'], failedAttempts: 2 })
  expect(await ask(9)).toEqual({ status: 'failed', error: 'not yet', failedAttempts: 5 })
  expect(await ask(9, 2)).toEqual({ status: 'cancelled', failedAttempts: 2 })
})
